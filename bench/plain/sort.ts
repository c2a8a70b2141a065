/** Keys that are ready, compared by one collator; the empty ones last. */
export interface ReadyKey {
  key: string
  id: string
}

export function sortPlainly(keys: readonly ReadyKey[]): string[] {
  const { compare } = new Intl.Collator('en')
  return keys
    .toSorted((a, b) => {
      if (a.key === b.key) return 0
      if (a.key === '') return 1
      return b.key === '' ? -1 : compare(a.key, b.key)
    })
    .map(({ id }) => id)
}
