/** The same rows for both sides: eight texts each, and how high the row is. */
import { makeRandom } from '#shared/utils/random'
import { entries } from '../entries'

export interface CellRow {
  key: string
  height: number
  texts: string[]
}

export function cellRows(count: number): CellRow[] {
  const { below } = makeRandom(2)
  return entries(count).map(({ id, title, stage, persons, due, number, created, updated }) => ({
    key: id,
    height: 32 + below(89),
    texts: [title, stage, persons.join(', '), due ?? '', String(number), created, updated, id.slice(0, 8)],
  }))
}
