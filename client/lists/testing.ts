/** What a view gets from the list around it, for tests of single views. */
import { xor } from 'es-toolkit'
import { ObservableValue, type Services } from '#client/core'
import { aList } from '#shared/entries/testing'
import type { ListSelection, ListViewContext } from './views/define-list-view'

/**
 * One array of uuids stands behind everything here, so ticked and selected are the same, unlike in
 * a `ListSelection` that tells them apart.
 */
function makeSelection(): ListSelection {
  const uuids$ = ObservableValue<readonly string[]>([])
  const isSelected = (uuid: string) => uuids$.getValue().includes(uuid)
  // Flips each given uuid and leaves the others: with a and b selected, toggling b and c leaves a
  // and c.
  const toggle = (...uuids: readonly string[]) => uuids$.setValue(xor(uuids$.getValue(), uuids))
  return {
    isSelected,
    isTicked: isSelected,
    tick: toggle,
    hasTicked: () => uuids$.getValue().length > 0,
    areAllSelected: () => false,
    count: () => uuids$.getValue().length,
    toggle,
    select: uuids => uuids$.setValue(uuids),
    selectAll() {},
    clear: () => uuids$.setValue([]),
    isModeActive: () => false,
  }
}

export function makeTestContext(
  given: Pick<ListViewContext, 'view'> & Partial<ListViewContext>,
  store: Services['TavrikStore'],
) {
  let press = () => {}
  const yes$ = ObservableValue(true)
  // What a test gives is spread last and replaces whole members: whoever gives `commands` has to
  // give all that the view calls.
  const context: ListViewContext = {
    list$: ObservableValue(aList()),
    listElements$: ObservableValue([]),
    filterTree$: ObservableValue(null),
    selection: makeSelection(),
    rights: { canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ },
    commands: {
      // Looks up `press` at the call. Handing over `press` itself would keep the empty function
      // from before the view registered its own.
      createEntry: () => press(),
      onCreateEntry(create) {
        press = create
        return () => {}
      },
      openEntry: undefined,
      archive: async () => {},
      clearFilter() {},
      onReloadNeeded: reload => store.entries({ listId: 1 }).onReloadNeeded(reload),
      setVisibleEntries() {},
      setLeftOutEntries() {},
      setCounts() {},
    },
    ...given,
  }
  return context
}
