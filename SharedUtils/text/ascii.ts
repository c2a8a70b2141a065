/**
 * Letters without a decomposition in Unicode: those with a stroke, hook or tail, turned ones and ligatures.
 * Each becomes the letters that its name spells.
 */
const otherLetters = {
  A: 'ȺⱯ',
  AA: 'Ꜳ',
  AE: 'ÆǢǼ',
  AO: 'Ꜵ',
  AU: 'Ꜷ',
  AV: 'ꜸꜺ',
  AY: 'Ꜽ',
  B: 'ƁƂɃ',
  C: 'ƇȻꜾ',
  D: 'ĐƉƊƋꝹ',
  E: 'ƎƐ',
  F: 'ƑꝻ',
  G: 'ƓǤꝽꝾꞠ',
  H: 'ĦⱧⱵꞍ',
  I: 'Ɨ',
  J: 'Ɉ',
  K: 'ƘⱩꝀꝂꝄꞢ',
  L: 'ĿŁȽⱠⱢꝆꝈꞀ',
  M: 'ƜⱮ',
  N: 'ƝȠꞐꞤ',
  O: 'ØƆƟǾꝊꝌ',
  OI: 'Ƣ',
  OO: 'Ꝏ',
  OU: 'Ȣ',
  P: 'ƤⱣꝐꝒꝔ',
  Q: 'ɊꝖꝘ',
  R: 'ɌⱤꝚꞂꞦ',
  S: 'ẞⱾꞄꞨ',
  T: 'ŦƬƮȾꞆ',
  TZ: 'Ꜩ',
  U: 'Ʉ',
  V: 'ƲɅꝞ',
  VY: 'Ꝡ',
  W: 'Ⱳ',
  Y: 'ƳɎỾ',
  Z: 'ƵȤⱫⱿꝢ',
  a: 'ɐẚⱥ',
  aa: 'ꜳ',
  ae: 'æǣǽ',
  ao: 'ꜵ',
  au: 'ꜷ',
  av: 'ꜹꜻ',
  ay: 'ꜽ',
  b: 'ƀƃɓ',
  c: 'ƈȼↄꜿ',
  d: 'đƌɖɗꝺ',
  e: 'ǝɇɛ',
  f: 'ƒꝼ',
  g: 'ǥɠᵹꝿꞡ',
  h: 'ħɥⱨⱶ',
  hv: 'ƕ',
  i: 'ıɨ',
  j: 'ɉ',
  k: 'ƙⱪꝁꝃꝅꞣ',
  // The long s stands here because stored user names were made that way.
  l: 'ſŀłƚɫⱡꝇꝉꞁ',
  m: 'ɯɱ',
  n: 'ŉƞɲꞑꞥ',
  o: 'øǿɔɵꝋꝍ',
  oi: 'ƣ',
  ou: 'ȣ',
  oo: 'ꝏ',
  p: 'ƥᵽꝑꝓꝕ',
  q: 'ɋꝗꝙ',
  r: 'ɍɽꝛꞃꞧ',
  s: 'ßȿꞅꞩ',
  t: 'ŧƭʈⱦꞇ',
  tz: 'ꜩ',
  u: 'ʉ',
  v: 'ʋʌꝟ',
  vy: 'ꝡ',
  w: 'ⱳ',
  y: 'ƴɏỿ',
  z: 'ƶȥɀⱬꝣ',
}

const asciiOf = new Map(
  Object.entries(otherLetters).flatMap(([ascii, letters]) => [...letters].map(letter => [letter, ascii] as const)),
)

/** Latin letters, circled and wide ones among them; not the small raised and lowered ones. */
const latinLetter = /[\u00c0-\u024f\u1e00-\u1eff\u24b6-\u24e9\u2c60-\u2c7b\ua720-\ua7f0\uff21-\uff3a\uff41-\uff5a]/
const oneLetterOrDigraph = /^(?:[A-Z]|[DLN][JZ])$/i

function toAscii(letter: string): string {
  const known = asciiOf.get(letter)
  if (known || !latinLetter.test(letter)) return known ?? letter
  const plain = letter.normalize('NFKD').replace(/\p{M}/gu, '')
  return oneLetterOrDigraph.test(plain) ? plain : letter
}

/** Writes a name in plain letters: "Łódź" becomes "Lodz". Whatever is no decorated Latin letter stays. */
export const replaceDiacriticsWithAsciiCharacters = (text: string): string => text.replace(/[\u0080-\uffff]/g, toAscii)
