import 'temporal-polyfill/global'
import { expect, test, vi } from 'vitest'
import { Application, ObservableValue, peek, Scope, ServicesContext } from '#client/core'
import { partialResult } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
import type { DataStep } from '../../../sdk/interfaces'
import { openTestStore, testUser } from '../../store/testing'
import { openEntriesOfSources, type SourcesQuestion } from './entries-of-sources'

const listId = 1
const many = (length: number) => Array.from({ length }, (_, index) => anEntry(`e${index}`, { sortOrder: index }))
const put = (uuid: string, values: Partial<ListEntry>) => (step: DataStep) =>
  step.set('LIST_ENTRY', { listId, uuid }, { ...(step.get('LIST_ENTRY', { listId, uuid }) as ListEntry), ...values })
const ask = () => {
  const orderBy = [{ column: 'sortOrder', direction: 'asc' as const }]
  const question: SourcesQuestion = { sources: [{ listId, filter: {}, orderBy }], listElementsByListId: {} }
  return partialResult(question, { missing: [], retry() {} })
}

/** `onLoad` runs before and after the store reads what load 0, 1, 2 … asks for. */
async function open(pageLength: number, onLoad: (load: number, at: 'asked' | 'read') => unknown) {
  const opened = await openTestStore({ entries: many(300) })
  const { store } = opened
  const accessor = store.globalEntries()
  let loads = 0
  vi.spyOn(store, 'globalEntries').mockReturnValue({
    ...accessor,
    async load(asked) {
      const number = loads++
      await onLoad(number, 'asked')
      const found = await accessor.load(asked)
      await onLoad(number, 'read')
      return found
    },
  })
  const scope = new Scope('test')
  const services = new Application().provide('TavrikStore', store)
  const reader = { currentUser$: ObservableValue(testUser) }
  scope.offer(ServicesContext, services.provide('AuthenticationService', reader as never))
  const question$ = ObservableValue(ask())
  const shown = openEntriesOfSources(scope, question$, pageLength)
  await expect.poll(() => peek(shown.entries$).length).toBe(pageLength)
  return { ...opened, ...shown, question$ }
}

test('when entries go while the next page is on its way, it leaves none of the others out', async () => {
  const gone = many(3)
  const opened = await open(100, async (load, at) => {
    if (load !== 1 || at !== 'asked') return
    for (const { uuid } of gone) await opened.server.change(put(uuid, { deprecated_at: '2030-01-01T00:00:00.000Z' }))
  })
  await opened.loadAll()
  const left = many(300).slice(gone.length)
  expect(peek(opened.entries$).map(({ uuid }) => uuid)).toEqual(left.map(({ uuid }) => uuid))
  expect(peek(opened.total$)).toBe(left.length)
})

test('what changes while several loads are under way holds over each of them', async () => {
  const goOn: (() => void)[] = []
  const read: number[] = []
  const opened = await open(100, (load, at) => {
    if (at !== 'read') return
    read.push(load)
    return load === 0 || new Promise<void>(resolve => (goOn[load] = resolve))
  })
  const { entries$, loadMore, loading, question$, server } = opened
  const page = loadMore()
  await expect.poll(() => read).toEqual([0, 1])
  // Waits for the page, and the next question does not.
  loading.reload()
  await new Promise(resolve => setTimeout(resolve))
  question$.setValue(ask())
  await expect.poll(() => read).toEqual([0, 1, 2])
  await server.change(put('e5', { sortOrder: -1 }))
  await expect.poll(() => peek(entries$)[0]?.uuid).toBe('e5')
  goOn[1]?.()
  await page
  expect(peek(entries$)[0]?.uuid).toBe('e5')
  await expect.poll(() => read.length).toBe(4)
  goOn[2]?.()
  await expect.poll(() => peek(loading.state$).at).toBe('loaded')
  expect(peek(entries$)[0]?.uuid).toBe('e5')
})
