/** The same order on every device, whatever language it speaks. */
export const compareTexts = (a: string, b: string) => Number(a > b) - Number(a < b)
