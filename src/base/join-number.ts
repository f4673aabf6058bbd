/** A phone number as it is stored, where it was typed or pasted in groups: `138 0013 8000`. Another text stays as it is. */
export const joinNumber = (typed: string) => (/^[\d\s]+$/.test(typed) ? typed.replace(/\s/g, '') : typed)
