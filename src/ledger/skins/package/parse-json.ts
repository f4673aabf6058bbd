import { Failure } from '@/base/failure'

/** Authors write `skin.json` by hand. Some editors begin it with a mark of its encoding, which the decoder leaves out. */
export function parseSkinJson(bytes: Uint8Array): unknown {
  let text: string
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch (cause) {
    throw new Failure('皮肤配置须以 UTF-8 编码保存', { cause })
  }
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new Failure('皮肤配置不是有效的 JSON，请检查引号、逗号和括号', { cause })
  }
}
