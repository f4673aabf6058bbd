import { canonicalJson } from '@/base/canonical-json'

/** Whatever is signed, digested or sealed together with a draft is written like this, by every device and the server. */
export const canonicalBytes = (value: unknown) => new TextEncoder().encode(canonicalJson(value))
