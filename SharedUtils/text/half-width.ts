/** Input methods of East Asia write digits and signs as wide as their letters: "２４，２００" is "24,200". */
export const toHalfWidth = (text: string): string =>
  hasWideSigns(text)
    ? text
        .replace(/[！-～]/g, sign => moveBy(sign, -0xfee0))
        .replace(/[　￡￥￦]/g, sign => others[sign as keyof typeof others])
    : text
const hasWideSigns = (text: string): boolean => /[！-～　￡￥￦]/.test(text)
const moveBy = (sign: string, by: number) => String.fromCharCode(sign.charCodeAt(0) + by)
const others = { '　': ' ', '￡': '£', '￥': '¥', '￦': '₩' } as const
