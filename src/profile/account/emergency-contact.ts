import { readNote } from '@/link/people/local-profile'
import { keepOwn } from '@/link/people/own-values'
import { maskMiddle } from '@/shell/login/phone-number'

export const RELATIONS = ['配偶', '父母', '子女', '挚友', '其他'] as const

/** Whom to call. A note on this device, and no more. */
export interface EmergencyContact {
  relation: (typeof RELATIONS)[number]
  name: string
  phone: string
  email: string
}

const NOBODY: EmergencyContact = { relation: '配偶', name: '', phone: '', email: '' }
const SHORTEST_PHONE = 7

export const readContact = (): EmergencyContact => ({
  ...NOBODY,
  ...readNote<EmergencyContact>('cq_emergency_contact'),
})

export const saveEmergencyContact = (contact: EmergencyContact) =>
  keepOwn({ cq_emergency_contact: JSON.stringify(contact) })

export const canCall = ({ phone }: EmergencyContact) => phone.trim().length >= SHORTEST_PHONE

export function summaryOf({ relation, phone }: EmergencyContact) {
  if (!phone) return '未设置'
  // A landline with its area code can be as long as a mobile number: `021-1234567`.
  return `已设置 (${relation} · ${phone.length === 11 ? maskMiddle(phone) : phone})`
}
