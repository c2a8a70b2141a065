/** Whoever adds a view of lists gets these tests with it. */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { mount } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { listViewModi } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import type { ListViewDefinition } from './define-list-view'

/**
 * Eager, so the definitions are there when `test.each` needs its rows. A new `.view.ts` file joins
 * by lying in the folder.
 */
const files = import.meta.glob<ListViewDefinition>('/client/viewModi/**/*.view.ts', { eager: true, import: 'default' })
/**
 * Gives the name for the test's title. A type that `listViewModi` lacks goes by its value.
 */
const nameOf = ({ type }: ListViewDefinition) =>
  Object.entries(listViewModi).find(([, each]) => each === type)?.[0] ?? String(type)
/**
 * Only an explicit false leaves a view out; without `showsEntries` it is tested. The name comes
 * first in each pair because it fills the `%s` of the titles.
 */
const views = Object.values(files)
  .filter(({ showsEntries }) => showsEntries !== false)
  .map(definition => [nameOf(definition), definition] as const)

/** One of each type, so that no view lacks any, and a text beside the title. */
const fields: ListElement[] = (Object.keys(elementcategoriesByName) as FieldTypeName[]).map(type =>
  aField(type, type, { isPrimary: type === 'Textfield', sortOrder: elementcategoriesByName[type].id }),
)
fields.push(aField('Textfield', 'Notes', { sortOrder: 1000 }))
const listWithAll = aList({ resourceType: 'database', itemName: 'Task', itemNamePlural: 'Tasks' })
/**
 * The tests take the title for the uuid as well: Box is archived by the uuid `Box`.
 */
const task = (title: string) => {
  const now = new Date().toISOString()
  // The day that it is for the user of these tests.
  const today = String(Temporal.Now.plainDateISO('Europe/Berlin'))
  const values = { Textfield_text: title, Date_date: today, Subentries_connected: true }
  return anEntry(title, { displayString: title, created_at: now, ...values } as Partial<ListEntry>)
}

interface Situation {
  entries?: ListEntry[]
  settings?: ListView['settings']
  roleId?: string
  isOffline?: boolean
}

async function open({ type }: ListViewDefinition, { entries = [], settings = {}, roleId, isOffline }: Situation = {}) {
  const view: ListView = {
    id: 1,
    uuid: 'view',
    listId: 1,
    name: 'View',
    type: type as ListView['type'],
    isPublic: true,
    settings,
  }
  // The role is only there when a test names one, so that otherwise the test page's own default
  // holds.
  const contents = { lists: [listWithAll], elements: fields, entries, views: [view], ...(roleId && { roleId }) }
  const opened = await openTestPage(contents)
  // Cut after the test page is up and before the list is mounted, so the view has to load its
  // entries offline.
  if (isOffline) opened.server.cut(true)
  const { ListPage } = await import('../list-page')
  // Can be called again on the same opened page: each call has its own scope and place, and
  // `close` ends just those. The last test depends on this.
  const show = () => {
    const scope = opened.scope.child('list')
    const place = document.createElement('div')
    place.style.cssText = 'display: flex; height: 700px'
    document.body.append(place)
    mount(scope, place, <ListPage initialList={listWithAll as List} initialListElements={fields} />)
    return { place, close: () => [scope.end(), place.remove()] }
  }
  return { ...opened, ...show(), show }
}
/** Rows that wait for their next entry are out of sight, and still in the page. */
// biome-ignore lint/performance/useDomNodeTextContent: it means what people see
const seenIn = (place: HTMLElement) => place.innerText
// In a narrow window a mind map leaves out what is not on it yet.
beforeEach(() => page.viewport(1200, 800))

const logo = task('Logo')
const box = task('Box')

test.each(views)('%s shows entries, what the filter leaves of them, and what others do', async (_name, definition) => {
  const { place, server } = await open(definition, { entries: [logo, box] })
  await expect.poll(() => seenIn(place)).toContain('Logo')
  expect(seenIn(place)).toContain('Box')
  const identifiers = { listId: 1, uuid: 'Bag' }
  // Without an id, as for an entry that the server has yet to store.
  await server.doElsewhere({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { ...task('Bag'), id: undefined } })
  await expect.poll(() => seenIn(place)).toContain('Bag')
  await server.doElsewhere({ action: 'DEPRECATE_LIST_ENTRY', identifiers: { listId: 1, uuid: 'Box' }, payload: {} })
  await expect.poll(() => seenIn(place)).not.toContain('Box')

  const title = fields.find(({ isPrimary }) => isPrimary) as ListElement
  // In small letters, to find Logo regardless of case and leave out Box. The mark checked below
  // holds the entry's own spelling, `Log`.
  const terms = { TERMS: [{ elementId: title.id, modus: 'contains', negated: false, text: 'log' }] }
  // A second page beside the first, which is still open, so from here on only `filtered.place` is
  // looked at.
  const filtered = await open(definition, { entries: [logo, box], settings: { filter: { AND: terms } } })
  await expect.poll(() => seenIn(filtered.place)).toContain('Logo')
  // A tree stays whole, and marks what was found.
  const isTree = definition.type === listViewModi.HIERARCHY || definition.type === listViewModi.MINDMAP_V2
  if (!isTree) expect(seenIn(filtered.place)).not.toContain('Box')
  const marksFound = definition.type === listViewModi.TABLE || definition.type === listViewModi.LIST
  if (marksFound) await expect.poll(() => filtered.place.querySelector('mark')?.textContent).toBe('Log')
})

test.each(views)('%s opens empty, and offers readers nothing to add', async (_name, definition) => {
  const { place } = await open(definition)
  // The words come from the list's `itemName`, Task.
  await expect.poll(() => seenIn(place)).toContain('New task')
  const reader = await open(definition, { entries: [logo], roleId: 'readOnlyListUser' })
  // Waiting for the entry comes first: on a page that is still loading, the missing offer would
  // prove nothing.
  await expect.poll(() => seenIn(reader.place)).toContain('Logo')
  expect(seenIn(reader.place)).not.toContain('New task')
  const identifiers = { listId: 1, uuid: 'Logo' }
  await reader.server.doElsewhere({ action: 'DEPRECATE_LIST_ENTRY', identifiers, payload: {} })
  // With its one entry gone the list is empty for the reader, who must not be told how to add any.
  await expect.poll(() => seenIn(reader.place)).not.toContain('Logo')
  // How to begin.
  expect(seenIn(reader.place)).not.toMatch(/\b(first|above|below|drag|drop|begin)\b/i)
})

test.each(views)(
  '%s opens without a connection where it can, and says so where it can not',
  async (_name, definition) => {
    const { place, server } = await open(definition, { entries: [logo], isOffline: true })
    // A view that can't work offline has to say so, and then to show the entry once the connection
    // is back. One that can has to show it while still cut off.
    if (!definition.worksOffline) {
      await expect.poll(() => seenIn(place)).toContain('needs a connection')
      server.cut(false)
    }
    await expect.poll(() => seenIn(place)).toContain('Logo')
  },
)

/** What is listened for on the whole page. */
function countListeners(): () => number {
  // A set, as the browser also registers the same listener only once when it is added again for
  // the same type and phase.
  const open = new Set<string>()
  for (const target of [window, document]) {
    // The browser's own methods, kept so that the wrappers can pass each call on. Taken off their
    // object they have lost their `this`, hence `call` with the target.
    const { addEventListener, removeEventListener } = target
    const keyOf = (type: string, listener: unknown) => `${type} ${idOf(listener as object)}`
    target.addEventListener = (type: string, listener: never, options?: never) => {
      open.add(keyOf(type, listener))
      addEventListener.call(target, type, listener, options)
    }
    target.removeEventListener = (type: string, listener: never, options?: never) => {
      open.delete(keyOf(type, listener))
      removeEventListener.call(target, type, listener, options)
    }
  }
  return () => open.size
}
/**
 * Numbers functions and listener objects by identity, so that a removal builds the same key as the
 * adding did. Held weakly, so counting doesn't keep them in memory.
 */
const ids = new WeakMap<object, number>()
let lastId = 0
function idOf(listener: object): number {
  // Counts up only for a listener not seen before; the first gets 1.
  const id = ids.get(listener) ?? ++lastId
  ids.set(listener, id)
  return id
}

test.each(views)('%s leaves nothing behind', async (_name, definition) => {
  // Before the page opens, as listeners added earlier would not be counted.
  const count = countListeners()
  const { place, close, show } = await open(definition, { entries: [logo] })
  await expect.poll(() => seenIn(place)).toContain('Logo')
  close()
  // Taken after a first round, because what is set up once and stays is no leak. If 3 listeners
  // remain after the first closing, 3 have to remain after the second; a fourth would come from
  // the view's reopening.
  const before = count()
  const again = show()
  await expect.poll(() => seenIn(again.place)).toContain('Logo')
  again.close()
  expect(count()).toBe(before)
})
