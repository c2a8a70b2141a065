import { expect, test, vi } from 'vitest'
import { applicationScope, ObservableValue } from '#client/core'
import { aList, anEntry } from '#shared/entries/testing'
import { pageServices } from '../../core/testing'
import { showOpenEntry } from './open-entry'

test.each([
  ['beside a table', false, 1],
  ['by a notebook alone', true, 0],
])('an entry that is there before its view is shown %s', async (_case, isShownByView, expected) => {
  const open = vi.fn(async () => {})
  const goToState = vi.fn(async () => {})
  const state$ = ObservableValue({ name: 'list.entry', params: { entryAllId: 'logo' } })
  const application = pageServices()
    .provide('TavrikUrlService', { state$, getEntryStateName: () => 'list.entry', goToState } as never)
    .provide('TavrikStore', { entries: () => ({ loadEntryUsingAllId: async () => anEntry('logo') }) } as never)
    .provide('EntryService', { getEntryDetailsDialog: async () => ({ open, cancel: async () => {} }) } as never)
  const isShownByView$ = ObservableValue<boolean | undefined>(undefined)
  showOpenEntry(applicationScope(application), ObservableValue(aList()), isShownByView$)
  // Afterwards the address names the entry.
  await expect.poll(() => goToState.mock.calls.length).toBe(1)
  expect(open).not.toHaveBeenCalled()
  isShownByView$.setValue(isShownByView)
  await new Promise(resolve => setTimeout(resolve))
  expect(open).toHaveBeenCalledTimes(expected)
})

test('an entry whose details can’t be shown leaves the address, so that the next press opens it', async () => {
  const open = vi.fn(() => Promise.reject('cancelButtonClicked'))
  const state$ = ObservableValue({ name: 'list.entry', params: { entryAllId: 'logo' } })
  const goToState = vi.fn(async () => {})
  const list = { name: 'list', params: { listShortId: 'brand' } }
  const application = pageServices()
    .provide('TavrikUrlService', {
      state$,
      getEntryStateName: () => 'list.entry',
      getViewState: () => list,
      goToState,
    } as never)
    .provide('TavrikStore', { entries: () => ({ loadEntryUsingAllId: async () => anEntry('logo') }) } as never)
    .provide('EntryService', { getEntryDetailsDialog: async () => ({ open, cancel: async () => {} }) } as never)
  showOpenEntry(applicationScope(application), ObservableValue(aList()), ObservableValue<boolean | undefined>(false))
  await expect.poll(() => goToState.mock.calls).toContainEqual([expect.objectContaining(list)])
})

test.each([
  ['out of its list, that is where they go', 'index', 0],
  ['to another view of it, the address names the entry no more', 'list', 1],
])('whoever is on the way when an open entry goes: %s', async (_case, name, steps) => {
  const open = vi.fn(async ({ onClosingAnimationComplete }) => onClosingAnimationComplete('entry gone'))
  const list = { name: 'list', params: { listShortId: 'brand' } }
  const goToState = vi.fn(async () => {})
  const application = pageServices()
    .provide('TavrikUrlService', {
      state$: ObservableValue({ name: 'list.entry', params: { entryAllId: 'logo' } }),
      getEntryStateName: () => 'list.entry',
      getViewState: () => list,
      goToState,
    } as never)
    .provide('TavrikRouter', { globals: { transition: { to: () => ({ name }) } } } as never)
    .provide('TavrikStore', { entries: () => ({ loadEntryUsingAllId: async () => anEntry('logo') }) } as never)
    .provide('EntryService', { getEntryDetailsDialog: async () => ({ open, cancel: async () => {} }) } as never)
  showOpenEntry(applicationScope(application), ObservableValue(aList()), ObservableValue<boolean | undefined>(false))
  await expect.poll(() => open.mock.calls.length).toBe(1)
  await new Promise(resolve => setTimeout(resolve))
  expect(goToState.mock.calls.filter(([target]: unknown[]) => (target as typeof list).name === 'list')).toHaveLength(
    steps,
  )
})

test('an entry of another list is left to that one, while this one is still there', () => {
  const state$ = ObservableValue({ name: 'list', params: { listShortId: 'brand' } as Record<string, string> })
  const loadEntryUsingAllId = vi.fn(async () => anEntry('logo'))
  const application = pageServices()
    .provide('TavrikUrlService', { state$, getEntryStateName: () => 'list.entry', goToState: async () => {} } as never)
    .provide('TavrikStore', { entries: () => ({ loadEntryUsingAllId }) } as never)
    .provide('EntryService', { getEntryDetailsDialog: () => new Promise(() => {}) } as never)
  const list$ = ObservableValue({ ...aList(), shortId: 'brand' })
  showOpenEntry(applicationScope(application), list$, ObservableValue<boolean | undefined>(false))
  state$.setValue({ name: 'list.entry', params: { listShortId: 'harbour', entryAllId: 'crane' } })
  state$.setValue({ name: 'list.entry', params: { listShortId: 'brand', entryAllId: 'logo' } })
  expect(loadEntryUsingAllId.mock.calls).toEqual([[{ listEntryAllId: 'logo' }]])
})
