export type AmountKey =
  '0' | '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9' | '.' | '+' | '-' | 'Backspace'

/** What stands after a key was pressed. Whether it makes sense as a whole is judged when it is worked out. */
export function pressAmountKey(text: string, key: AmountKey): string {
  if (key === 'Backspace') return text.slice(0, -1)
  if (key === '+' || key === '-') return text && text.replace(/[+-]$/, '') + key
  if (key === '.') return addPoint(text)
  return text === '0' ? key : text + key
}

/** Whether there is something to work out. A result below zero begins with its sign. */
export const hasOperator = (text: string) => /.[+-]/.test(text)

export const isAmountKey = (key: string): key is AmountKey => /^([\d.+-]|Backspace)$/.test(key)

function addPoint(text: string) {
  if (!text) return '0.'
  const lastTerm = text.split(/[+-]/).at(-1)!
  return lastTerm.includes('.') ? text : `${text}.`
}
