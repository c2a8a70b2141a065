import { memoize } from 'es-toolkit'

const names = [
  /^year(?:$| (?:of|built|made)\b)|^(?:built|vintage)(?: in)?$/,
  /^\p{L}*jahr(?:gang)?$/u,
  /^(?:annee|ano|anno)(?:$| d(?:e|i|u|o|a|'))|^(?:millesime|construite? en|construido en|costruit[oa] nel)$/,
  /^год(?:$| \p{L}+$)/u,
  /(?:年份?|년도?|연도)$/,
]

/** "Baujahr", "Year built": what stands in such a field is no quantity. Nobody writes 1,847 there, or adds it up. */
export const isNameOfYears = memoize((name: string): boolean => {
  const plain = name.trim().toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').normalize()
  return names.some(pattern => pattern.test(plain))
})
