import { expect, test } from 'vitest'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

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
