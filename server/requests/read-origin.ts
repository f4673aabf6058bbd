/** Reads an address that the household has written in one of its settings, such as `https://hehe.example/`. */
export function readOrigin(setting: string, address: string): string {
  if (!/^https?:\/\/[^/]/.test(address)) throw new Error(`${setting} 里的 ${address} 不是完整的网址`)
  return new URL(address).origin
}
