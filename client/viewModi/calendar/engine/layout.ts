/** Places what would overlap: times of a day side by side, days of a week below each other. */

/** From `start` up to `end`, which lies behind it. */
interface Times {
  start: number
  end: number
}
export type InColumns<T> = T & {
  columnIndex: number
  /** To the right, over columns in which nothing is in its way. */
  columnSpan: number
  /** Of all that stand side by side with it. */
  columnCount: number
}
const collide = (one: Times, other: Times) => one.start < other.end && other.start < one.end

/** The longest stand first. What only touches shares a column. */
export function placeInColumns<T extends Times>(boxes: readonly T[]): InColumns<T>[] {
  const groups: T[][] = []
  let end = Number.NEGATIVE_INFINITY
  for (const box of boxes.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
    if (box.start < end) groups.at(-1)?.push(box)
    else groups.push([box])
    end = Math.max(end, box.end)
  }
  return groups.flatMap(group => {
    const columns: T[][] = []
    for (const box of group.toSorted((a, b) => a.start - a.end - (b.start - b.end))) {
      const column = columns.find(placed => !placed.some(other => collide(other, box)))
      if (column) column.push(box)
      else columns.push([box])
    }
    return columns.flatMap((column, columnIndex) =>
      column.map(box => {
        const blocked = columns.findIndex((others, at) => at > columnIndex && others.some(other => collide(other, box)))
        const columnSpan = (blocked < 0 ? columns.length : blocked) - columnIndex
        return { ...box, columnIndex, columnSpan, columnCount: columns.length }
      }),
    )
  })
}

/** Both days belong to it. */
interface Days {
  first: number
  last: number
}
export type InRows<T> = T & { rowIndex: number }

/** Each takes the first row that is free on its days; the earliest come first, or the longest. */
export function placeInRows<T extends Days>(
  bars: readonly T[],
  order: 'earliest' | 'longest' = 'earliest',
): InRows<T>[] {
  const rows: T[][] = []
  const length = ({ first, last }: Days) => last - first
  const sorted = bars.toSorted((a, b) => (order === 'earliest' ? a.first - b.first : length(b) - length(a)))
  return sorted.map(bar => {
    const free = rows.findIndex(row => row.every(({ first, last }) => last < bar.first || first > bar.last))
    const rowIndex = free < 0 ? rows.length : free
    rows[rowIndex] = [...(rows[rowIndex] ?? []), bar]
    return { ...bar, rowIndex }
  })
}

/** How many rows cross a day. */
export const countRows = (bars: readonly InRows<Days>[], day: number): number =>
  Math.max(0, ...bars.filter(({ first, last }) => first <= day && day <= last).map(({ rowIndex }) => rowIndex + 1))
