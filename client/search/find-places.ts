import { orderBy, sortBy } from 'es-toolkit'
import type { List, Workspace } from '#contract/lists'
import { getScoreForText, readSearchQuery } from '#shared/search/scores'
import { readSearchedText } from '#shared/search/searched-text'

export interface PlaceOrder {
  column: 'updated_at' | 'created_at'
  direction: 'desc'
}

/** Lists or workspaces whose name or description holds the query. Without an order the best name comes first. */
export function findPlaces<T extends List | Workspace>(
  places: readonly T[],
  query: string,
  order: PlaceOrder | null,
): T[] {
  const wanted = readSearchQuery(query)
  const found = places.filter(({ name, description }) =>
    [name, description].some(text => text && readSearchedText(text)(wanted.lowerQuery).includes(wanted.lowerQuery)),
  )
  return order
    ? orderBy(found, [place => Date.parse(String(place[order.column]))], [order.direction])
    : sortBy(found, [({ name }) => -getScoreForText({ ...wanted, text: name })])
}
