/** Input methods of East Asia write digits and signs as wide as their letters: "２４，２００" is "24,200". */
export const toHalfWidth = (text: string): string =>
  text.replace(/[！-～]/g, sign => String.fromCharCode(sign.charCodeAt(0) - 0xfee0)).replaceAll('　', ' ')
