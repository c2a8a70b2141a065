/**
 * Uuids that follow from another one: where an action makes entries that nobody named, store and server make the same
 * ones from it.
 */
export function makeUuidsFrom(uuid: string): () => string {
  const fixed = uuid.slice(0, -12)
  let last = Number.parseInt(uuid.slice(-12), 16)
  return () => {
    last = (last + 1) % 16 ** 12
    return fixed + last.toString(16).padStart(12, '0')
  }
}
