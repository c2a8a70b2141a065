import { range } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import { openUnderNotice } from '#client/ui'
import { aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'
import { type SearchSource, searchEntries } from './entry-section'

test('among many lists the ones opened last answer first, and what they found stays in its place', async () => {
  const { application, scope, store } = await openTestPage({
    lists: [aList({ shortId: 'recent' })],
    user: { settings: { recentListShortIds: ['recent'] } as never },
  })
  const { recentLists$ } = application.get('TavrikRecentListsService')
  await expect.poll(() => recentLists$.getValue()).toHaveLength(1)
  let answerWhole = () => {}
  const hold = () =>
    new Promise<void>(resolve => {
      answerWhole = resolve
    })
  let whole = hold()
  let aheadCount = 0
  const load = async ({ sources, skip = 0 }: { sources: readonly SearchSource[]; skip?: number }) => {
    if (sources.length === 1) {
      aheadCount++
      return { listEntries: ['recent'].map(uuid => anEntry(uuid)) }
    }
    await whole
    return {
      listEntries: [...range(30).map(number => `other ${number}`), 'recent']
        .slice(skip, skip + 21)
        .map(uuid => anEntry(uuid)),
    }
  }
  vi.spyOn(store, 'globalEntries').mockReturnValue({ load } as never)
  const sourcesOf = (count: number) => range(count).map(index => ({ listId: 1 + index, filter: null }))
  const sources$ = ObservableValue<readonly SearchSource[]>(sourcesOf(30))
  const { entries$, loading$, canLoadMore$, loadMore } = searchEntries(scope, {
    query$: ObservableValue('label'),
    sources$,
    isShown$: ObservableValue(true),
  })
  const shown = () => openUnderNotice(entries$.getValue())?.map(({ uuid }) => uuid)
  await expect.poll(shown).toEqual(['recent'])
  expect([loading$.getValue(), canLoadMore$.getValue()]).toEqual([true, false])
  answerWhole()
  await expect.poll(() => loading$.getValue()).toBe(false)
  expect(shown()).toEqual(['recent', ...range(20).map(number => `other ${number}`)])
  await loadMore()
  expect([shown()?.length, canLoadMore$.getValue()]).toEqual([31, false])

  // Another list has come: nothing leaves while all of them are searched again.
  whole = hold()
  sources$.setValue(sourcesOf(31))
  await expect.poll(() => aheadCount).toBe(2)
  expect(shown()).toHaveLength(31)
  answerWhole()
  await expect.poll(() => loading$.getValue()).toBe(false)
  expect(shown()).toHaveLength(21)
})
