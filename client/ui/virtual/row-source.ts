/** Rows by their place, which need not exist before somebody looks at them. */
export interface RowSource<T> {
  readonly length: number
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
