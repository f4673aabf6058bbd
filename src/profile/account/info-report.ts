/*
 * Gathers what the device holds about the person and sets it out as plain text. readPersonalInfo
 * reads the stores afresh at each call and fills the gaps with words for the reader;
 * personalInfoReport only formats what it is given.
 */
import { readProfile } from '@/link/people/local-profile'
import { readSignedInUser } from '@/link/people/signed-in-user'
import { readWeatherPlace } from '@/link/weather/weather-place'
import { maskAccount } from '@/shell/login/phone-number'
import { readContact, summaryOf } from './emergency-contact'
import { resolveBoundPhone } from './own-profile'

/** What this device knows about the person. */
export function readPersonalInfo() {
  const { nickname, gender, wechat } = readProfile()
  const { city, district } = readWeatherPlace()
  // The phone is whole here and empty if none is found; the report masks it. The contact is
  // already a summary, with an 11-character number masked.
  return {
    id: readSignedInUser().id ?? '',
    nickname,
    gender,
    wechat: wechat || '未绑定',
    phone: resolveBoundPhone(),
    place: `${city} · ${district}`,
    contact: summaryOf(readContact()),
  }
}

export type PersonalInfo = ReturnType<typeof readPersonalInfo>

const DOUBLE_LINE = '='.repeat(40)

/**
 * The time is a parameter so that a caller can fix it; left out, it is the moment of the call.
 */
export const personalInfoReport = (info: PersonalInfo, time = new Date()) =>
  [
    DOUBLE_LINE,
    '       禾禾记账 · 个人信息与数据主权合规档案报告       ',
    DOUBLE_LINE,
    `导出时间: ${time.toLocaleString('zh-CN')}`,
    `系统采番 ID: ${info.id}`,
    `用户昵称: ${info.nickname}`,
    `用户性别: ${info.gender}`,
    `绑定手机: ${maskAccount(info.phone)}`,
    `绑定微信: ${info.wechat}`,
    `常驻气象位置: ${info.place}`,
    `应急联系方式: ${info.contact}`,
    '本地存储: IndexedDB / 原生应用存储；普通账本未全库加密',
    '云端同步状态: 本地自治优先 (Local-First), 未经授权 0 字节外泄',
    '-'.repeat(40),
    '法律与合规声明:',
    '依据《中华人民共和国个人信息保护法》最小必要原则与数据主权自治规范，',
    '禾禾记账充分保障您对个人信息及财务明细的查阅、复制与导出权利。',
    DOUBLE_LINE,
  ].join('\n')
