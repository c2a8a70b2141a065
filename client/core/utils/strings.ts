/** Whether any of the texts holds what somebody looks for. */
export const anyStringMatches = (strings: readonly string[], query: string): boolean =>
  strings.some(string => string.toLocaleLowerCase().includes(query.toLocaleLowerCase()))
