/** Earlier versions and other clients have words of their own for the two. */
export function readType(stored?: string): 'EXPENSE' | 'INCOME' {
  const word = String(stored ?? '').toUpperCase()
  return word.includes('INC') || word === '收入' ? 'INCOME' : 'EXPENSE'
}
