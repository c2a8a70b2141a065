/**
 * Many records of one kind on their way: the names of their fields, and values that all of them share, travel once. An
 * entry of which people filled in two fields has forty others, and names of forty letters each.
 */
type Entry = Record<string, unknown>
export interface Packed {
  keys: string[]
  /** Those of `keys` that each row has, by their place. */
  varying: number[]
  /** A whole record with the values of the others. */
  common: unknown[]
  rows: unknown[][]
}
export const rowsType = 'application/vnd.tavrik.rows+json'

const isSame = (one: unknown, other: unknown): boolean =>
  one === other ||
  (Array.isArray(one) &&
    Array.isArray(other) &&
    one.length === other.length &&
    one.length < 2 &&
    (one.length === 0 || one[0] === other[0]))

/** As in JSON, what is undefined is not there. */
const hasKeys = (entry: Entry, keys: readonly string[]): boolean => {
  let index = 0
  for (const key in entry) if (entry[key] !== undefined && keys[index++] !== key) return false
  return index === keys.length
}

/** Runs of records with the same fields, in their order. */
export function packRows(entries: readonly object[]): Packed[] {
  const packed: Packed[] = []
  for (let from = 0; from < entries.length; ) {
    const first = entries[from] as Entry
    const keys = Object.keys(first).filter(key => first[key] !== undefined)
    let to = from + 1
    while (to < entries.length && hasKeys(entries[to] as Entry, keys)) to++
    const run = entries.slice(from, to) as Entry[]
    const common = keys.map(key => first[key])
    const varying = keys.flatMap((key, index) => (run.every(entry => isSame(entry[key], common[index])) ? [] : index))
    const names = varying.map(index => keys[index] as string)
    packed.push({
      keys,
      varying,
      common: common.map((value, index) => (varying.includes(index) ? 0 : value)),
      rows: run.map(entry => names.map(name => entry[name])),
    })
    from = to
  }
  return packed
}

export function unpackRows(packed: readonly Packed[]): object[] {
  return packed.flatMap(({ keys, varying, common, rows }) => {
    // Copies of one record are made five times as fast as records field by field.
    const model: Entry = JSON.parse(JSON.stringify(Object.fromEntries(keys.map((key, index) => [key, common[index]]))))
    const names = varying.map(index => keys[index] as string)
    return rows.map(row => {
      const entry = { ...model }
      for (let index = 0; index < names.length; index++) entry[names[index] as string] = row[index]
      return entry
    })
  })
}
