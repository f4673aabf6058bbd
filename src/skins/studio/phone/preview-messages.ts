import type { SkinPackage } from '@/ledger/skins/package/skin-package'

// What the studio and the page on its phone say to each other. Both belong to this application, and listen to nobody else.

export interface PreviewRequest {
  type: 'coinquill:skin-preview'
  package: SkinPackage
  /** What the phone's status bar covers, in pixels. */
  safeTop: number
  /** Answers bear the same number. */
  revision: number
}

export type PreviewAnswer =
  | { type: 'coinquill:skin-preview-ready' }
  | { type: 'coinquill:skin-preview-rendered'; revision: number }
  | { type: 'coinquill:skin-preview-error'; revision: number }

/** Hears what that window says, as long as it shows a page of ours. */
export function hear<Message>(speaker: () => Window | null | undefined, handle: (message: Message) => void) {
  const listener = ({ source, origin, data }: MessageEvent) => {
    if (source && source === speaker() && origin === location.origin && data) handle(data)
  }
  window.addEventListener('message', listener)
  return () => window.removeEventListener('message', listener)
}
