/** A size for the eye. Not every browser tells how much room there is. */
export const mebibytes = (bytes?: number) =>
  Number.isFinite(bytes) && bytes! >= 0 ? `${(bytes! / 2 ** 20).toFixed(2)} MiB` : '未知'
