/** People who change things while the connection comes and goes, in orders that nobody thinks of. */
import { expect, test } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import { makeRandom } from '#shared/utils/random'
import type { Data } from '../interfaces'
import { isAsMade } from './as-made'
import { openDisk, openServer, openStore } from './testing'

const listId = 1
const pause = () => new Promise(resolve => setTimeout(resolve))
const entriesIn = (data: Data) =>
  [...(data.get('LIST_ENTRIES', { listId })?.values() ?? [])].sort((one, other) => (one.uuid < other.uuid ? -1 : 1))

async function run(seed: number): Promise<void> {
  const random = makeRandom(seed)
  const server = openServer()
  const disk = openDisk()
  for (const number of [1, 2, 3, 4])
    server.create(random.uuid(), { title_text: `Task ${number}`, stage_categories: [1] })
  let here = await openStore({ server, disk })
  const undoable: string[] = []
  let redoable: string[] = []
  /**
   * What is to become of each change that somebody was told is kept. Of one that was sent and then dropped nobody
   * knows.
   */
  const changes = new Map<string, 'done' | 'gone' | 'unknown'>()

  const some = () => random.pick([...server.all().keys()])
  const values = () =>
    random.pick<EntryValues>([
      { title_text: `Title ${random.below(100)}` },
      { stage_categories: [random.below(3) + 1] },
      { due_date: `2031-04-${random.below(20) + 10}`, due_hasTime: false },
      { people_persons: random.next() < 0.5 ? [1] : [] },
    ])
  const makeAction = () =>
    random.pick([
      () => ({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid: some() }, payload: values() }),
      () => ({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid: some() }, payload: values() }),
      () => ({ action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: random.uuid() }, payload: values() }),
      () => ({
        action: 'REORDER_LIST_ENTRY',
        identifiers: { listId, uuid: some() },
        payload: { beforeAnchorUuid: random.next() < 0.3 ? null : some() },
      }),
      () => ({ action: 'DEPRECATE_LIST_ENTRY', identifiers: { listId, uuid: some() }, payload: {} }),
      () => ({ action: 'RESTORE_LIST_ENTRY', identifiers: { listId, uuid: some() }, payload: {} }),
    ])()

  async function dispatch(options: object = {}): Promise<void> {
    const uuid = random.uuid()
    await here.store.dispatch({ ...makeAction(), ...options, uuid } as never)
    changes.set(uuid, 'done')
    undoable.push(uuid)
    redoable = []
  }

  async function revert(from: string[], to: string[]): Promise<void> {
    const uuid = from.at(-1)
    if (!uuid) return
    const { removeFromSourceStack, addToTargetStack } = await here.store.revertAction({ uuid })
    for (const gone of removeFromSourceStack) {
      if (from.includes(gone)) from.splice(from.lastIndexOf(gone), 1)
      // It left the queue, or came back.
      if (addToTargetStack.includes(uuid)) changes.set(gone, changes.get(gone) === 'gone' ? 'done' : 'gone')
    }
    for (const other of addToTargetStack) if (other !== uuid) changes.set(other, 'done')
    to.push(...addToTargetStack)
  }

  const steps = {
    change: dispatch,
    changeAgain: dispatch,
    andAgain: dispatch,
    undo: () => revert(undoable, redoable),
    redo: () => revert(redoable, undoable),
    async changeTogether() {
      const transaction = here.store.beginTransaction()
      const before = undoable.length
      for (let count = 0; count < 3; count++) await dispatch(transaction)
      if (random.next() < 0.7) await here.store.commitTransaction(transaction)
      else {
        await here.store.rollbackTransaction(transaction)
        for (const uuid of undoable.splice(before)) changes.set(uuid, 'gone')
      }
    },
    async loseConnection() {
      server.cut(true)
      if (random.next() < 0.5) await here.look()
    },
    async connect() {
      server.cut(false)
      server.loseAnswers(false)
      await here.look()
    },
    loseAnswers: async () => server.loseAnswers(true),
    refuse: async () => server.refuseNext('API_LIMIT_EXCEEDED'),
    async restart() {
      here.end()
      here = await openStore({ server, disk })
    },
    async hearOfOthers() {
      server.change(some(), values())
      await here.synchronize()
    },
    async decide() {
      const failed = here.store.getQueue().find(({ error }) => error)
      if (!failed) return
      if (random.next() < 0.5) return void (await here.store.retryAction(failed))
      const queue = here.store.getQueue()
      const dropping = here.store.dropAction(failed)
      // With a transaction goes all of it, and with a new entry what was changed in it.
      const left = new Set(here.store.getQueue().map(({ uuid }) => uuid))
      for (const { uuid, wasSent } of queue) if (!left.has(uuid)) changes.set(uuid, wasSent ? 'unknown' : 'gone')
      await dropping
    },
    wait: pause,
    waitMore: pause,
  }

  for (let count = 0; count < 120; count++) {
    const [name, step] = random.pick(Object.entries(steps))
    await step()
    const isRight = () => isAsMade(entriesIn(here.store.getData()), entriesIn(here.workOut()))
    // For a moment an action has its answer, and still stands in the queue.
    for (let tries = 0; tries < 5 && !isRight(); tries++) await pause()
    if (!isRight())
      expect(entriesIn(here.store.getData()), `after "${name}", step ${count}`).toEqual(entriesIn(here.workOut()))
  }

  await steps.connect()
  for (let tries = 0; !here.store.isQueueEmpty(); tries++) {
    const failed = here.store.getQueue().find(({ error }) => error)
    if (failed) await here.store.retryAction(failed)
    await pause()
    if (tries > 500) throw new Error(`Still queued: ${JSON.stringify(here.store.getQueue())}`)
  }

  expect(disk.kept.actions.size).toBe(0)
  const carriedOut = new Set(server.carriedOut)
  expect(server.carriedOut).toHaveLength(carriedOut.size)
  for (const [uuid, became] of changes)
    if (became !== 'unknown') expect(carriedOut.has(uuid) ? 'done' : 'gone', uuid).toBe(became)
  const shown = new Map(entriesIn(here.store.getData()).map(entry => [entry.uuid, entry]))
  expect([...shown.keys()].sort()).toEqual([...server.all().keys()].sort())
  for (const [uuid, entry] of server.all())
    if (!isAsMade(shown.get(uuid), entry)) expect(shown.get(uuid)).toEqual(entry as ListEntry)
}

test.each(Array.from({ length: 20 }, (_, index) => index + 1))(
  'whatever happens, both sides agree in the end, seed %i',
  run,
)
