import type { List } from '#contract/lists'
import { ListFilter } from './list-filter'
import { anyElement } from './list-filter-term'

/** The filter of a list that nobody filters yet: every entry passes. Its one term waits for the text of a search. */
export function DefaultListFilter({
  currentUser,
  list,
}: {
  currentUser: { id?: number } | null
  list: Pick<List, 'id'>
}): ListFilter {
  const filter = new ListFilter(list.id, currentUser?.id, null, null, true)
  filter.addTerm(anyElement)
  return filter
}
