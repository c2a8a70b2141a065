/** Rows by their place, which need not exist before somebody looks at them. */
export interface RowSource<T> {
  readonly length: number
  /** Nothing where a row is not loaded yet. */
  at(index: number): T | undefined
  /** What makes a row the same one after its record was replaced. */
  keyOf(row: T): string
  /** -1 where no row has this key. */
  placeOf(key: string): number
}

/** For rows that are all there: `rowsOf(entries, 'uuid')`. */
export const rowsOf = <T extends { [K in By]: string }, By extends string>(
  rows: readonly T[],
  by: By,
): RowSource<T> => ({
  length: rows.length,
  at: index => rows[index],
  keyOf: row => row[by],
  placeOf: key => rows.findIndex(row => row[by] === key),
})

/** So many rows to each side. */
const nearby = 200

/** Looks first around the place where the row was: after a change among thousands it is rarely far away. */
export function findRowNear<T>(rows: RowSource<T>, key: string, place: number): number {
  const isThere = (index: number) => {
    const row = rows.at(index)
    return row !== undefined && rows.keyOf(row) === key
  }
  for (let distance = 0; distance <= nearby; distance++) {
    if (isThere(place - distance)) return place - distance
    if (isThere(place + distance)) return place + distance
  }
  return rows.placeOf(key)
}

export interface HeldRow<T> {
  /** It can come from elsewhere. */
  row: T
  /** Its place among the others; -1 while it is held elsewhere. */
  to: number
}

/**
 * The same rows while one of them is held over another place, as a drop there would leave them. Costs the same in a
 * long list.
 */
export function withHeldRow<T>(rows: RowSource<T>, { row, to }: HeldRow<T>): RowSource<T> {
  const keyOfHeld = rows.keyOf(row)
  const from = rows.placeOf(keyOfHeld)
  const isLeaving = from >= 0
  const isShown = to >= 0
  return {
    length: rows.length - Number(isLeaving) + Number(isShown),
    at(index) {
      if (isShown && index === to) return row
      const amongOthers = index - Number(isShown && index > to)
      return rows.at(amongOthers + Number(isLeaving && amongOthers >= from))
    },
    keyOf: each => rows.keyOf(each),
    placeOf(key) {
      if (key === keyOfHeld) return to
      const place = rows.placeOf(key)
      if (place < 0) return -1
      const amongOthers = place - Number(isLeaving && place > from)
      return amongOthers + Number(isShown && amongOthers >= to)
    },
  }
}
