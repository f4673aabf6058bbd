import { Archive, EyeOff, Globe, Hourglass, LockKeyhole, Undo2, type LucideIcon } from '@lucide/vue'
import type { SkinWorkState } from '@/protocol/skins'

interface StateFace {
  label: string
  icon: LucideIcon
  tint: string
}

const FACES: Record<SkinWorkState, StateFace> = {
  private: { label: '仅自己可见', icon: LockKeyhole, tint: 'bg-brand-soft text-brand' },
  pending: { label: '审核中', icon: Hourglass, tint: 'bg-amber-soft text-amber' },
  approved: { label: '已公开', icon: Globe, tint: 'bg-emerald-soft text-emerald' },
  rejected: { label: '已退回', icon: Undo2, tint: 'bg-rose-soft text-rose' },
  disabled: { label: '已下架', icon: EyeOff, tint: 'bg-slate-soft text-slate' },
  withdrawn: { label: '已撤回', icon: Archive, tint: 'bg-ground text-muted' },
}

/** A newer server may know further states. */
export const stateFace = (state: SkinWorkState): StateFace =>
  FACES[state] ?? { ...FACES.approved, label: state }

/** Nobody can look at it any more, nor wear it. */
export const isGone = (state: SkinWorkState) => state === 'disabled' || state === 'withdrawn'
