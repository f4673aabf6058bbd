/** Opening the vault, the first PIN, a new one, and a new one in place of a forgotten one. */
export type PinMode = 'verify' | 'setup' | 'modify' | 'reset'

export type PinStep = 'password' | 'known' | 'new' | 'again'

interface PinTexts {
  title: string
  subtitle: string
  /** What is typed, one after the other, and what asks for it. */
  steps: [PinStep, prompt: string][]
  /** A known PIN that is wrong. */
  wrong: string
  /** A new one that was typed differently the second time. */
  differs: string
  /** A new one that was not kept. */
  failed: string
}

const KNOWN = '请输入 4 位金库独立密码'
const PURPOSE = '4位独立数字PIN，用于保护理财数据'
const DIFFERS = '两次新密码不一致，请重新输入'

export const PIN_TEXTS: Record<PinMode, PinTexts> = {
  verify: {
    title: '安全验证 · 私密金库',
    subtitle: KNOWN,
    steps: [['known', '输入 4 位金库独立密码解锁']],
    wrong: '密码错误，请重新输入',
    differs: '',
    failed: '',
  },
  setup: {
    title: '首次设定金库密码',
    subtitle: PURPOSE,
    steps: [
      ['new', '请设置 4 位金库独立密码'],
      ['again', '请再次输入以确认密码'],
    ],
    wrong: '',
    differs: '两次输入的密码不一致，请重试',
    failed: '设置失败，请检查网络后重试',
  },
  modify: {
    title: '修改金库密码',
    subtitle: KNOWN,
    steps: [
      ['known', '请输入原 4 位金库独立密码'],
      ['new', '请输入新 4 位金库独立密码'],
      ['again', '请再次确认新密码'],
    ],
    wrong: '原密码错误，请重试',
    differs: DIFFERS,
    failed: '修改失败，请重新验证原密码后重试',
  },
  reset: {
    title: '安全重置独立密码',
    subtitle: PURPOSE,
    steps: [
      ['password', ''],
      ['new', '请输入新 4 位金库独立密码'],
      ['again', '请再次输入以确认新密码'],
    ],
    wrong: '',
    differs: DIFFERS,
    failed: '重置失败，请检查主密码与网络后重试',
  },
}
