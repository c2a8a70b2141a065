import { range } from 'es-toolkit'
import { makeLetterReplacer } from './replace-letters'

const others = { '　': ' ', '￡': '£', '￥': '¥', '￦': '₩' } as const
const toHalf = makeLetterReplacer(() => [
  ...Object.entries(others),
  ...range(0xff01, 0xff5f).map(code => [String.fromCharCode(code), String.fromCharCode(code - 0xfee0)] as const),
])

/** Input methods of East Asia write digits and signs as wide as their letters: "２４，２００" is "24,200". */
export const toHalfWidth = (text: string): string => (/[！-～　￡￥￦]/.test(text) ? toHalf(text) : text)
