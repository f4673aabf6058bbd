// The database adds whole numbers up to 2^63, which a thousand of the largest amounts exceed. Halves of them never get there.

export const EXACT_SUM = `sum(amount_minor >> 32) || ' ' || sum(amount_minor & 0xffffffff)`

export function readExactSum(halves: string): bigint {
  const [upper, lower] = halves.split(' ').map(BigInt)
  return (upper! << 32n) + lower!
}
