import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { RecentEntries } from './recent-entries'

test('entries that can’t be read without a connection are remembered all the same', async () => {
  const place = (uuid: string) => ({ listId: 1, uuid })
  const { application, server, failLoads, onAnswer } = await openTestPage({
    entries: ['Logo', 'Label'].map(uuid => anEntry(uuid)),
    user: { settings: { recentListEntries: [place('Logo')] } as never },
  })
  let asked = 0
  onAnswer(request => {
    if (request.type === 'loadRequest' && request.resource === 'LIST_ENTRIES') asked++
  })
  failLoads('LIST_ENTRIES', 'NOT_AVAILABLE_OFFLINE')
  const { setMostRecentListEntry } = application.get('TavrikRecentListEntriesService')
  await expect.poll(() => asked).toBeGreaterThan(0)
  // The answer arrives before the next task.
  await new Promise(resolve => setTimeout(resolve))
  await setMostRecentListEntry(place('Label'))
  const saved = () => server.actions.map(({ payload }) => payload).at(-1)
  await expect.poll(saved).toMatchObject({ recentListEntries: [place('Label'), place('Logo')] })
})

test('entries that are on their way have their room, so that nothing moves when they come', async () => {
  const { show, onAnswer } = await openTestPage({
    entries: [anEntry('Logo', { displayString: 'Logo' })],
    user: { settings: { recentListEntries: ['Logo', 'Gone'].map(uuid => ({ listId: 1, uuid })) } as never },
  })
  const seen: (string | null)[][] = []
  const titles = () => [...place.querySelectorAll('.ui-row__title')].map(({ textContent }) => textContent)
  onAnswer(request => {
    if (request.type === 'loadRequest' && request.resource === 'LIST_ENTRIES') seen.push(titles())
  })
  const place = show(<RecentEntries query$={ObservableValue('')} />)
  await expect.poll(titles, { timeout: 4000 }).toEqual(['Logo'])
  expect(seen).toEqual([['', '']])
})
