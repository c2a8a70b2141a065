/** A working list for tests: it keeps its entries in memory, tells every change, and can be told to misbehave. */
import { xor } from 'es-toolkit'
import { ObservableValue, type Services, TavrikChangeCallbackMixin } from '#client/core'
import type { EntryValues, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import type { ListSelection, ListViewContext } from './views/define-list-view'

export const listId = 1
export const aList = (values: Partial<List> = {}): List => ({
  id: listId,
  uuid: 'list',
  name: 'Rebrand',
  workspaceId: 1,
  resourceType: 'list',
  visibility: 0,
  sortOrder: 0,
  itemName: 'Task',
  itemNamePlural: 'Tasks',
  ...values,
})
export const aField = (uuid: string, type: FieldTypeName, values: Partial<ListElement> = {}): ListElement => ({
  id: [...uuid].reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 0),
  uuid,
  name: uuid,
  listId,
  elementcategory: elementcategoriesByName[type].id,
  ...values,
})
export const anEntry = (uuid: string, sortOrder: number, values: EntryValues = {}): ListEntry => ({
  uuid,
  listId,
  sortOrder,
  ...values,
})

type Changes = { added?: ListEntry[]; changed?: ListEntry[]; removed?: ListEntry[] }
type Action = { uuid: string; change: (entry: ListEntry | undefined) => ListEntry }

export function fakeStore(given: readonly ListEntry[] = []) {
  const entries = new Map(given.map(entry => [entry.uuid, entry]))
  const subscribers = new Set<(changes: Changes) => void>()
  const reloads = TavrikChangeCallbackMixin()
  /** `meanwhile` happens while an answer is on its way. */
  const faults: { save?: Error; load?: Error; meanwhile?(skip: number, limit: number): void } = {}
  const inOrder = () =>
    [...entries.values()]
      .filter(entry => !entry.deprecated_at)
      .sort((one, other) => Number(one.sortOrder) - Number(other.sortOrder))

  function change({ uuid, change }: Action): ListEntry {
    const before = entries.get(uuid)
    const after = change(before)
    entries.set(uuid, after)
    const kind = after.deprecated_at ? 'removed' : before && !before.deprecated_at ? 'changed' : 'added'
    for (const tell of subscribers) tell({ [kind]: [after] })
    return after
  }
  const entry = ({ uuid }: { uuid: string }) => ({
    create: (values: NewEntry): Action => ({
      uuid,
      change: () => ({ ...anEntry(uuid, entries.size + 1), ...values, sortOrder: entries.size + 1 }),
    }),
    update: (values: NewEntry): Action => ({ uuid, change: before => ({ ...(before as ListEntry), ...values }) }),
    deprecate: (): Action => ({ uuid, change: before => ({ ...(before as ListEntry), deprecated_at: '2031-03-03' }) }),
  })
  const store = {
    entry,
    entries: () => ({
      async load({ skip = 0, limit = 100 }: { skip?: number; limit?: number }) {
        if (faults.load) throw faults.load
        const page = inOrder().slice(skip, skip + limit)
        await Promise.resolve()
        faults.meanwhile?.(skip, limit)
        return page
      },
      subscribe(callback: (changes: Changes) => void) {
        subscribers.add(callback)
        return () => subscribers.delete(callback)
      },
      onReloadNeeded: reloads.onChange,
      tryToMatchFilter: async ({ listEntry }: { listEntry: NewEntry }) => listEntry,
    }),
    currentUser: () => ({ load: async () => null, subscribe: () => () => {} }),
    async dispatch(action: Action) {
      if (faults.save) throw faults.save
      return change(action)
    },
  } as unknown as Services['TavrikStore']
  return { store, faults, entries, change, entry, askForReload: reloads.triggerChange }
}

function fakeSelection(): ListSelection {
  const uuids$ = ObservableValue<readonly string[]>([])
  return {
    isSelected: uuid => uuids$.getValue().includes(uuid),
    areAllSelected: () => false,
    count: () => uuids$.getValue().length,
    toggle: (...uuids) => uuids$.setValue(xor(uuids$.getValue(), uuids)),
    select: uuids => uuids$.setValue(uuids),
    selectAll() {},
    clear: () => uuids$.setValue([]),
    isModeActive: () => false,
  }
}

/** What a view is given by the list around it. `press` is the button that makes a new entry. */
export function fakeContext(
  given: Pick<ListViewContext, 'view'> & Partial<ListViewContext>,
  { store }: ReturnType<typeof fakeStore>,
) {
  let press = () => {}
  const yes$ = ObservableValue(true)
  const context: ListViewContext = {
    list$: ObservableValue(aList()),
    listElements$: ObservableValue([]),
    filterTree$: ObservableValue(null),
    selection: fakeSelection(),
    rights: { canCreate$: yes$, canEdit$: yes$, canArchive$: yes$ },
    commands: {
      createEntry: () => press(),
      onCreateEntry(create) {
        press = create
        return () => {}
      },
      openEntry: undefined,
      archive: async () => {},
      clearFilter() {},
      onReloadNeeded: reload => store.entries({ listId }).onReloadNeeded(reload),
      setVisibleEntries() {},
      setCounts() {},
    },
    ...given,
  }
  return context
}
