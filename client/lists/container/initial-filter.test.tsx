import { expect, test, vi } from 'vitest'
import { peek } from '#client/core'
import { getSearchText, ListFilter, searchInFilter } from '#client/filters'
import type { FilterTree } from '#contract/entries'
import type { ListFilter as StoredFilter } from '#contract/filters'
import type { List, ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { aList, anEntry, taskFields } from '#shared/entries/testing'
import type { ErrorKey } from '#shared/errors/errors'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { ListPage } from '../list-page'
import type { OpenListView } from '../open-view'
import { findInitialFilter } from './initial-filter'

const title = taskFields.find(({ isPrimary }) => isPrimary) as ListElement
const due = taskFields.find(({ uuid }) => uuid === 'due') as ListElement
const isLogo = { elementId: title.id, modus: 'contains', negated: false, text: 'log' }
const filterTree: FilterTree = { AND: { TERMS: [isLogo] } }
const saved = { id: 5, uuid: 'logos', listId: 1, userId: 1, name: 'Logos', isPublic: true, filterTree } as StoredFilter
const list = aList() as List

async function open({
  isAttached = false,
  filter = saved,
  settings = isAttached ? { filterId: saved.id } : {},
}: {
  isAttached?: boolean
  filter?: StoredFilter
  settings?: Record<string, unknown>
}) {
  const view = { id: 1, uuid: 'view', listId: 1, name: 'Table', type: viewTypes.TABLE, isPublic: true }
  const page = await openTestPage({
    lists: [list],
    entries: ['Logo', 'Box'].map(name => anEntry(name, { title_text: name, displayString: name } as object)),
    views: [{ ...view, settings }],
    more: step => step.set('LIST_FILTERS', { listId: 1 }, { [filter.uuid]: filter }),
  })
  const show = () => page.show(<ListPage initialList={list} initialListElements={taskFields} />)
  return { ...page, show }
}
/** Rows that wait for their next entry are out of sight, and still in the page. */
// biome-ignore lint/performance/useDomNodeTextContent: it means what people see
const seenIn = (place: HTMLElement) => place.innerText

test.each<[ErrorKey, string, string]>([
  ['UNKNOWN_ERROR', 'Try again', 'Logo'],
  ['FORBIDDEN', 'Box', 'Try again'],
])('where the filter of a view fails to load with %s, people see “%s”', async (error, seen, unseen) => {
  const { failLoads, show } = await open({ isAttached: true })
  const work = failLoads('LIST_FILTERS', error)
  const place = show()
  await expect.poll(() => seenIn(place)).toContain(seen)
  expect(seenIn(place)).not.toContain(unseen)
  work()
  if (seen !== 'Try again') return
  ;[...place.querySelectorAll('button')].find(({ textContent }) => textContent === seen)?.click()
  await expect.poll(() => seenIn(place)).toContain('Logo')
  expect(seenIn(place)).not.toContain('Box')
})

test('whoever cannot see the fields of a filter reads why it leaves everything there', async () => {
  const onHidden: FilterTree = { AND: { TERMS: [{ elementId: 99, modus: 'contains', text: 'c' }] } }
  const { show } = await open({ isAttached: true, filter: { ...saved, filterTree: onHidden } })
  const place = show()
  await expect.poll(() => seenIn(place)).toMatch(/fields that you can’t see.*Logo.*Box/s)
})

test('whoever takes the filter out of a view that everybody has hears so, and can put it back', async () => {
  const { application, show } = await open({ isAttached: true })
  const place = show()
  const press = async (words: string) => {
    const find = () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === words)
    await expect.poll(find).toBeTruthy()
    find()?.click()
  }
  const kept = () => application.get('CollectionService').getView()?.settings.filterId
  await press('Take out of this view')
  await expect.poll(kept).toBeNull()
  expect(peek(application.get('ToastService').toasts$).map(({ title }) => title)).toEqual([
    'For everybody, “Table” now opens without a filter',
  ])
  await press('Undo')
  await expect.poll(kept).toBe(saved.id)
  await expect.poll(() => seenIn(place)).not.toContain('Box')
})

test('a filter that nobody saved is still on after the page was loaded anew', async () => {
  const { application, show } = await open({ isAttached: false })
  const place = show()
  await expect.poll(() => seenIn(place)).toContain('Box')
  application.get('CollectionService').setFilter(ListFilter.deserializeFromJSON({ listId: 1, filterTree }, taskFields))
  await expect.poll(() => seenIn(place)).not.toContain('Box')

  const again = await open({ isAttached: false })
  const reloaded = again.show()
  await expect.poll(() => seenIn(reloaded)).toContain('Logo')
  expect(seenIn(reloaded)).not.toContain('Box')
})

test('an open view follows the filter that a colleague gives it, once nobody types, unless the user filters by something of their own', async () => {
  const { application, server, show, store } = await open({ isAttached: false })
  const place = show()
  const collection = application.get('CollectionService')
  const view = store.listView({ listId: 1, uuid: 'view' })
  const makeTree = (letters: string): FilterTree => ({
    AND: { TERMS: [{ elementId: title.id, modus: 'contains', negated: false, text: letters }] },
  })
  const read = () => ['Logo', 'Box'].filter(name => seenIn(place).includes(name))
  await expect.poll(read).toEqual(['Logo', 'Box'])
  const field = document.createElement('input')
  document.body.append(field)
  field.focus()
  await server.doElsewhere(view.update({ settings: { filter: makeTree('log') }, changedSettings: ['filter'] }))
  await expect.poll(() => collection.getView()?.settings.filter).toEqual(makeTree('log'))
  expect(read()).toEqual(['Logo', 'Box'])
  field.blur()
  field.remove()
  await expect.poll(read).toEqual(['Logo'])
  await server.doElsewhere(view.update({ settings: { filter: null }, changedSettings: ['filter'] }))
  await expect.poll(read).toEqual(['Logo', 'Box'])

  collection.setFilter(ListFilter.deserializeFromJSON({ listId: 1, filterTree: makeTree('bo') }, taskFields))
  await expect.poll(read).toEqual(['Box'])
  await server.doElsewhere(view.update({ settings: { filter: makeTree('log') }, changedSettings: ['filter'] }))
  await expect.poll(() => collection.getView()?.settings.filter).toEqual(makeTree('log'))
  expect(read()).toEqual(['Box'])
})

test.each([
  ['a saved filter', { filterId: saved.id }],
  ['terms of its own', { filter: filterTree }],
])(
  'whoever searches in a view with %s goes on searching among all entries in the next one',
  async (_case, settings) => {
    const { application, scope, show } = await open({ settings })
    const place = show()
    await expect.poll(() => seenIn(place)).toContain('Logo')
    const collection = application.get('CollectionService')
    collection.setFilter(searchInFilter(collection.getFilter() as ListFilter, 'bo', taskFields))
    await expect.poll(() => seenIn(place)).not.toContain('Logo')
    const next = { uuid: 'next', settings: {} } as OpenListView
    const filter = await findInitialFilter(scope, { list, listElements: taskFields, view: next })
    expect([getSearchText(filter), filter.getTotal()]).toEqual(['bo', 1])
  },
)

test('a condition goes with its field, and comes back with it, while the others stay', async () => {
  const { application, server, show, store } = await open({ isAttached: false })
  const place = show()
  const read = () => ['Logo', 'Box'].filter(name => seenIn(place).includes(name))
  await expect.poll(read).toEqual(['Logo', 'Box'])
  const isDue = { elementId: due.id, dateType: dateTimeFilterModi.TODAY, modus: null, negated: false }
  const both = { AND: { TERMS: [isLogo, isDue] } } as FilterTree
  application
    .get('CollectionService')
    .setFilter(ListFilter.deserializeFromJSON({ listId: 1, filterTree: both }, taskFields))
  await expect.poll(read).toEqual([])
  await server.doElsewhere(store.element({ listId: 1, uuid: due.uuid }).deprecate())
  await expect.poll(read).toEqual(['Logo'])
  await server.doElsewhere(store.element({ listId: 1, uuid: due.uuid }).restore())
  await expect.poll(read).toEqual([])
})

test('after midnight "today" is the next day, also in a view that stayed open', async () => {
  // Only waiting moves the clock until it is set, and every two seconds the page looks whether a minute is over.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2031-03-03T12:00:00.000Z') })
  const task = (name: string, day?: string) =>
    anEntry(name, { title_text: name, displayString: name, due_date: day } as object)
  const view = { id: 1, uuid: 'view', listId: 1, name: 'List', type: viewTypes.LIST, isPublic: true, settings: {} }
  const { application, ...page } = await openTestPage({
    user: { timezone: 'UTC' },
    lists: [list],
    views: [view],
    entries: [task('Call', '2031-03-03'), task('Visit', '2031-03-04'), task('Box')],
  })
  const place = page.show(<ListPage initialList={list} initialListElements={taskFields} />)
  await expect.poll(() => seenIn(place)).toContain('Box')
  const isToday = { elementId: due.id, dateType: dateTimeFilterModi.TODAY, modus: null, negated: false }
  const today = { AND: { TERMS: [isToday] } } as FilterTree
  application
    .get('CollectionService')
    .setFilter(ListFilter.deserializeFromJSON({ listId: 1, filterTree: today }, taskFields))
  const read = () => ['Call', 'Visit', 'Box'].filter(name => seenIn(place).includes(name))
  await expect.poll(read).toEqual(['Call'])
  vi.setSystemTime(Date.parse('2031-03-04T00:00:01.000Z'))
  await expect.poll(read).toEqual(['Visit'])
})
