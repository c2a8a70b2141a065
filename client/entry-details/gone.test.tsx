import { expect, test, vi } from 'vitest'
import { aField, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../testing'

const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Persons', 'people')]
const place = { listId: 1, uuid: 'Logo' }

// It never goes back: screens that are still on the page would wait for the time that they have seen.
const now = performance.now.bind(performance)
let passedMs = 0
function passMinute(): void {
  passedMs += 60_000
  vi.spyOn(performance, 'now').mockImplementation(() => now() + passedMs)
}

/** `isHeld`: not only the page has the entry, but the store, too. `isGone`: it left their sight before it was opened. */
async function openDetails({ isHeld = false, isGone = false }) {
  const listEntry = anEntry('Logo', { people_persons: [1] })
  const { application, store, server, openEntry } = await openTestPage({ elements, entries: isHeld ? [listEntry] : [] })
  const told = vi.spyOn(application.get('ToastService'), 'create')
  let isLost = !isHeld && !isGone
  server.answer('GET lists/:listAllId/entries/:entryAllId', () => {
    const error = isLost ? 'TIMEOUT' : 'NOT_FOUND'
    isLost = false
    throw new TavrikError(error)
  })
  openEntry(listEntry)
  const details = () => document.querySelector('.tavrik-entry-field')
  if (!isGone) await expect.poll(details).not.toBeNull()

  return {
    store,
    server,
    told,
    details,
    /** The server answers when the returned function is called. */
    async handOver() {
      const answer = server.hold()
      store.dispatch(store.entry(place).update({ people_persons: [] } as never)).catch(() => {})
      await expect.poll(() => store.getQueue().length).toBe(1)
      return answer
    },
    leaveSight: () => server.change(step => step.set('LIST_ENTRY', place, null)),
  }
}

test('whoever hands an entry over is not told that it is gone when it goes before a slow answer, or long after the click', async () => {
  const { told, details, handOver, leaveSight } = await openDetails({ isHeld: true })
  await handOver()
  passMinute()
  await leaveSight()
  await expect.poll(details).toBeNull()
  expect(told).not.toHaveBeenCalled()
})

test('nor when only the page had the entry, and looks for it before the answer', async () => {
  const { server, told, details, handOver } = await openDetails({ isHeld: false })
  await handOver()
  // The page loads anew what it shows.
  await server.change(step => step.set('LIST_SYNCHRONIZATION', { listId: 1 }, null))
  await expect.poll(details).toBeNull()
  expect(told).not.toHaveBeenCalled()
})

test('they are told when somebody takes it from them later', async () => {
  const { store, told, details, handOver, leaveSight } = await openDetails({ isHeld: true })
  const answer = await handOver()
  answer()
  await expect.poll(() => store.getQueue().length).toBe(0)
  passMinute()
  await leaveSight()
  await expect.poll(details).toBeNull()
  expect(told).toHaveBeenCalledOnce()
})

test('whoever opens an entry that an automation has given to somebody else meanwhile is told, and writes nothing in it', async () => {
  const { told, details } = await openDetails({ isGone: true })
  await expect.poll(() => told.mock.calls.length).toBe(1)
  await expect.poll(details).toBeNull()
})
