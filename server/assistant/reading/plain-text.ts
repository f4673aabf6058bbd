import { MEASURE } from './amounts/measure-words'

/** 28。5 is an amount, but in 28。3个人吃饭 a sentence ends. */
const POINT = new RegExp(`(?<=\\d)(?<!块\\d)。(?=\\d{1,2}(?!\\d|${MEASURE}))`, 'g')

/**
 * One form for what keyboards write in two: full-width digits and letters, a 。 for a point, capitals. It keeps the length of
 * the text, so that what is found can be cut from the original.
 */
export const plainText = (text: string) =>
  text
    .replace(/[！-～]/g, (sign) => (sign === '，' ? sign : String.fromCharCode(sign.charCodeAt(0) - 0xfee0)))
    .replace(/￥/g, '¥')
    .replace(POINT, '.')
    .replace(/[A-Z]/g, (letter) => letter.toLowerCase())
