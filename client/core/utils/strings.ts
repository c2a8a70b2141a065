import { readSearchedText } from '#shared/search/searched-text'

/** Whether any of the texts holds what somebody looks for, who may have left out its accents. */
export function anyStringMatches(strings: readonly (string | null | undefined)[], query: string): boolean {
  const wanted = query.toLowerCase()
  return strings.some(string => string != null && readSearchedText(string)(wanted).includes(wanted))
}
