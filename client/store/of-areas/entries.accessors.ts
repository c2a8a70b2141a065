/** Comes with the areas: home and forms filter nothing, and the code for it is large. */
import { keyBy } from 'es-toolkit'
import type { IdentifiersFor } from '#contract/define'
import type { FilterTree, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FilterContext } from '#shared/filters/context'
import { filterListEntries } from '#shared/filters/filter-entries'

interface FilterQuestion<Entry> extends Omit<FilterContext, 'listElementsByUuid'> {
  listEntries: readonly Entry[]
  filter?: FilterTree | null
  listElements: readonly ListElement[]
}
/** On the page and at once, for whoever has the fields at hand. */
const applyFilterSync = <Entry extends NewEntry>({
  listElements,
  filter = null,
  ...question
}: FilterQuestion<Entry>): readonly Entry[] =>
  filterListEntries({ ...question, filter, listElementsByUuid: keyBy(listElements, ({ uuid }) => uuid) })

const makeFilterAccessors = () => ({
  entries: (_: IdentifiersFor<'LIST_ENTRIES'>) => ({ applyFilterSync }),
})
export default makeFilterAccessors

declare module '#client/store' {
  interface AccessorAreas {
    filteredEntries: ReturnType<typeof makeFilterAccessors>
  }
}
