/** A small working set of lists and entries, on which the rules run in tests. */
import type { EntryMap, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import type { EntryPerson, EntryStep } from './data'

export const aList = (list: Partial<List> = {}): List => ({
  id: 1,
  uuid: `list-${list.id ?? 1}`,
  name: 'Tasks',
  workspaceId: 1,
  resourceType: 'taskList',
  visibility: 0,
  sortOrder: 1,
  ...list,
})

/** The same one for the same name. */
const idOf = (uuid: string): number =>
  [...uuid].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 1_000_003, 7)

/** A field whose uuid is its name, so that tests read `title_text`. */
export const aField = (type: FieldTypeName, uuid: string, element: Partial<ListElement> = {}): ListElement => ({
  id: idOf(uuid),
  listId: 1,
  uuid,
  name: uuid,
  elementcategory: elementcategoriesByName[type].id,
  businessData: { ...elementcategoriesByName[type].businessDataDefaults },
  ...element,
})

let entryCount = 0
/** An entry whose uuid is its name. Without a `sortOrder` it comes after those that were made before. */
export const anEntry = (uuid: string, values: Partial<ListEntry> = {}): ListEntry => ({
  listId: 1,
  uuid,
  id: ++entryCount,
  sortOrder: entryCount,
  ...values,
})

/** A list of tasks with stages, subtasks, dependencies and people. */
export const taskFields: readonly ListElement[] = [
  aField('Textfield', 'title', { isPrimary: true, resourceRole: 'title' }),
  aField('Categories', 'stage', {
    resourceRole: 'stage',
    elementData: {
      predefinedCategories: [
        { id: 1, uuid: 'todo', name: 'To do', colorHex: '', resourceRole: 'todo' },
        { id: 2, uuid: 'doing', name: 'Doing', colorHex: '' },
        { id: 3, uuid: 'done', name: 'Done', colorHex: '', resourceRole: 'done' },
      ],
    },
  }),
  aField('Subentries', 'sub'),
  aField('Dependencies', 'dep'),
  aField('Persons', 'people'),
  aField('Date', 'due'),
]

export interface TestData extends EntryStep {
  now: string
  user: EntryStep['user']
  /** Every entry of a list, by uuid. */
  all(listId?: number): ReadonlyMap<string, ListEntry>
  /** How many entries were written since the last call. */
  countWrites(): number
  /** Goes on with a copy; what is held here stays as it is. */
  copy(): TestData
}

interface TestRecords {
  lists?: readonly List[]
  elements?: readonly ListElement[]
  people?: readonly EntryPerson[]
  entries?: Iterable<ListEntry>
}
export function openData({
  lists = [aList()],
  elements = taskFields,
  people = [{ id: 1, displayname: 'Mara', initials: 'M' }],
  entries = [],
}: TestRecords = {}): TestData {
  const held = new Map(lists.map(({ id }) => [id, new Map<string, ListEntry>()]))
  const fields = new Map(
    lists.map(({ id }) => [
      id,
      Object.fromEntries(elements.filter(({ listId }) => listId === id).map(element => [element.uuid, element])),
    ]),
  )
  let writes = 0
  const data: TestData = {
    now: '2031-03-03T12:00:00.000Z',
    user: { id: 1, timezone: 'Europe/Berlin' },
    list: listId => lists.find(({ id }) => id === listId),
    elements: listId => fields.get(listId),
    entries: (listId): EntryMap | undefined => held.get(listId),
    person: userId => people.find(({ id }) => id === userId),
    file: () => undefined,
    put(entry) {
      writes++
      // What is changed in place afterwards throws.
      held.get(entry.listId)?.set(entry.uuid, Object.freeze(entry))
      return entry
    },
    remove: (listId, uuid) => void held.get(listId)?.delete(uuid),
    all: (listId = 1) => held.get(listId) ?? new Map(),
    countWrites() {
      const count = writes
      writes = 0
      return count
    },
    copy: () => openData({ lists, elements, people, entries: [...held.values()].flatMap(list => [...list.values()]) }),
  }
  for (const entry of entries) data.put(entry)
  data.countWrites()
  return data
}
