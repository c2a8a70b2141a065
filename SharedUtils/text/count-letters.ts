/** Of the texts in a record, without going into its lists and objects: enough to see which ones are long. */
export function countLetters(record: object): number {
  let count = 0
  for (const value of Object.values(record)) if (typeof value === 'string') count += value.length
  return count
}
