/** Where new entries stand in a cell: before its first one, or behind its last. */
import { peek } from '#client/core'
import type { BoardCell } from './board/board-cell'

/** Other cells have entries between these: the smaller the step, the fewer it passes. */
const step = 0.0001

export function makeSortOrders(cell: Pick<BoardCell, 'entries$' | 'loadBetween'>, random = Math.random) {
  /** Of an entry that was just made. Whoever types quickly makes the next before the cell has it. */
  const last: { [At in 'top' | 'bottom']?: number } = {}
  return {
    async next(at: 'top' | 'bottom', indexInBuffer = 0): Promise<number> {
      const { total } = peek(cell.entries$)
      const place = at === 'top' ? 0 : total - 1
      const known = last[at]
      const [neighbour] = total ? await cell.loadBetween(place, place) : []
      const way = at === 'top' ? -step : step
      const held = neighbour === undefined ? undefined : Number(neighbour.sortOrder)
      const pick = at === 'top' ? Math.min : Math.max
      const outermost = [held, last[at] ?? known].filter(value => value !== undefined)
      const next = outermost.length
        ? Number((pick(...outermost) + way).toFixed(6))
        : Number((1 + random()).toFixed(6)) + indexInBuffer * step
      last[at] = next
      return next
    },
  }
}
