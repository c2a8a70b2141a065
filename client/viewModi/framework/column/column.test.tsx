import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import type { LoadedRows } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
import { painted } from '../../../core/testing'
import { openTestPage } from '../../../testing'
import { type ColumnContent, columnRows } from './column-rows'
import { type EntryColumnSource, openEntryColumn } from './entry-column'
import { ScrollableBadges } from './scrollable-badges'

const listId = 1
const make = (count: number) =>
  Array.from({ length: count }, (_, index) => anEntry(`entry ${index}`, { sortOrder: index }))
const loaded = (entries: readonly ListEntry[], total = entries.length): LoadedRows<ListEntry> => ({
  total,
  at: index => entries[index],
  placeOf: key => entries.findIndex(({ uuid }) => uuid === key),
})

test('titles stand between the entries, and every row is found again by its key', () => {
  const entries = loaded(make(5), 8)
  const groups = [
    { id: 'a', title: null, start: 0 },
    { id: 'b', title: 'B', start: 3 },
  ]
  const content: ColumnContent = { entries, groups, before: ['add'], after: ['more'] }
  const rows = columnRows(content)
  const keys = Array.from({ length: rows.length }, (_, index) => rows.at(index)?.key ?? '')
  expect(keys.join()).toBe('add,entry 0,entry 1,entry 2,title-b,entry 3,entry 4,loading-5,loading-6,loading-7,more')
  const found = keys.filter(key => !key.startsWith('loading')).map(key => keys[rows.placeOf(key)])
  expect(found).toEqual(keys.filter(key => !key.startsWith('loading')))
})

test('a long column holds few cards, follows changes, and offers to try again what did not load', async () => {
  const { store, server, scope, show, failLoads } = await openTestPage({ entries: make(12_000) })
  const orderBy = [{ column: 'sortOrder', direction: 'asc' as const }]
  const source: EntryColumnSource = {
    listIds: [listId],
    async loadPage(page) {
      const listEntries = await store.entries({ listId }).load({ ...page, orderBy } as never)
      return { listEntries, filteredTotal: 12_000 }
    },
  }
  const column = openEntryColumn(scope, ObservableValue(source))
  const place = show(
    <div style={{ display: 'flex', width: '300px', height: '400px' }}>
      <ScrollableBadges column={column}>
        {entry$ => (
          <div style={{ height: `${40 + (Number(entry$.getValue().sortOrder) % 5) * 20}px` }}>
            {entry$.getValue().uuid}
          </div>
        )}
      </ScrollableBadges>
    </div>,
  )
  await expect.poll(() => place.textContent).toContain('entry 3')
  const scrolled = place.querySelector('.ui-virtual-scroller') as HTMLElement
  scrolled.scrollTop = 400_000
  await painted()
  await expect.poll(() => /entry [4-6]\d\d\d/.test(place.textContent ?? '')).toBe(true)
  expect(place.querySelectorAll('[role=listitem]').length).toBeLessThan(40)

  const stopFailing = failLoads('LIST_ENTRIES')
  scrolled.scrollTop = 100_000
  await expect.poll(() => place.querySelector('button')?.textContent).toBe('Try again')
  stopFailing()
  place.querySelector('button')?.click()
  await expect.poll(() => /entry 1\d\d\d/.test(place.textContent ?? '')).toBe(true)
  scrolled.scrollTop = 0
  await expect.poll(() => place.textContent).toContain('entry 0')
  await server.doElsewhere(store.entry({ listId, uuid: 'entry 0' }).deprecate())
  await expect.poll(() => place.textContent).not.toContain('entry 0')
  expect(peek(column.entries$).at(0)?.uuid).toBe('entry 1')
})
