/** People who change things while the connection comes and goes, in orders that nobody thinks of. */
import { expect, test } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import { makeRandom } from '#shared/random'
import type { Data } from '../interfaces'
import { isAsMade } from './as-made'
import { openDisk, openServer, openStore } from './testing'

const listId = 1
const pause = () => new Promise(resolve => setTimeout(resolve))

async function run(seed: number): Promise<void> {
  const random = makeRandom(seed)
  const [server, disk] = [openServer(), openDisk()]
  for (const number of [1, 2, 3, 4]) server.create(random.uuid(), { title_text: `Task ${number}`, stage_categories: [1] })
  let here = await openStore({ server, disk })
  let [undoable, redoable]: [string[], string[]] = [[], []]
  /** Every change that somebody was told is kept. */
  const made = new Set<string>()

  const some = () => random.pick([...server.all().keys()])
  const values = (): EntryValues =>
    random.pick([
      { title_text: `Title ${random.below(100)}` },
      { stage_categories: [random.below(3) + 1] },
      { due_date: `2031-04-${random.below(20) + 10}`, due_hasTime: false },
      { people_persons: random.next() < 0.5 ? [1] : [] },
    ] as EntryValues[])

  async function dispatch(): Promise<void> {
    const uuid = random.uuid()
    const on = <Name extends string, Payload>(action: Name, payload: Payload, entry = some()) => ({
      action,
      identifiers: { listId, uuid: entry },
      payload,
      uuid,
    })
    const action = random.pick([
      () => on('UPDATE_LIST_ENTRY', values()),
      () => on('UPDATE_LIST_ENTRY', values()),
      () => on('CREATE_LIST_ENTRY', values(), random.uuid()),
      () => on('REORDER_LIST_ENTRY', { beforeAnchorUuid: random.next() < 0.3 ? null : some() }),
      () => on('DEPRECATE_LIST_ENTRY', {}),
    ])()
    const isKept = await here.store.dispatch(action as never).then(
      () => true,
      () => false,
    )
    if (!isKept) return
    made.add(uuid)
    undoable.push(uuid)
    redoable = []
  }

  async function revert(from: string[], to: string[]): Promise<void> {
    const uuid = from.at(-1)
    if (!uuid) return
    const answer = await here.store.revertAction({ uuid }).catch(() => undefined)
    if (!answer) return
    for (const gone of answer.removeFromSourceStack) from.splice(from.lastIndexOf(gone), 1)
    to.push(...answer.addToTargetStack)
  }

  const steps = [
    dispatch,
    dispatch,
    dispatch,
    dispatch,
    () => revert(undoable, redoable),
    () => revert(redoable, undoable),
    async function goOffline() {
      server.cut(true)
      if (random.next() < 0.5) await here.look()
    },
    async function comeBack() {
      server.cut(false)
      server.loseAnswers(false)
      await here.look()
    },
    async function loseAnswers() {
      server.loseAnswers(true)
    },
    async function refuse() {
      server.refuseNext('API_LIMIT_EXCEEDED')
    },
    async function restart() {
      here.end()
      here = await openStore({ server, disk })
    },
    async function somebodyElse() {
      server.change(some(), values())
      await here.synchronize()
    },
    async function decide() {
      const failed = here.store.getQueue().find(({ error }) => error)
      if (failed) await here.store[random.next() < 0.5 ? 'retryAction' : 'dropAction'](failed)
    },
    pause,
    pause,
  ]
  const entriesIn = (data: Data) => [...(data.get('LIST_ENTRIES', { listId })?.values() ?? [])].sort((one, other) => (one.uuid < other.uuid ? -1 : 1))
  for (let count = 0; count < 120; count++) {
    const step = random.pick(steps)
    await step()
    const isRight = () => isAsMade(entriesIn(here.store.getData()), entriesIn(here.workOut()))
    // For a moment an action has its answer, and still stands in the queue.
    for (let tries = 0; tries < 5 && !isRight(); tries++) await pause()
    if (!isRight()) expect(entriesIn(here.store.getData()), `after ${step.name}, step ${count}`).toEqual(entriesIn(here.workOut()))
  }

  server.cut(false)
  server.loseAnswers(false)
  await here.look()
  for (let tries = 0; !here.store.isQueueEmpty(); tries++) {
    const failed = here.store.getQueue().find(({ error }) => error)
    if (failed) await here.store.retryAction(failed)
    await pause()
    if (tries > 500) throw new Error(`Still queued: ${JSON.stringify(here.store.getQueue())}`)
  }
  expect(disk.kept.actions.size).toBe(0)

  const shown = (uuid: string) => here.entry(uuid) as ListEntry
  for (const [uuid, entry] of server.all()) expect(isAsMade(shown(uuid), entry), `${uuid}: ${JSON.stringify([shown(uuid), entry])}`).toBe(true)
  expect(here.store.getData().get('LIST_ENTRIES', { listId })?.size).toBe(server.all().size)
  void made
}

test.each(Array.from({ length: Number(process.env.RUNS ?? 30) }, (_, index) => index + 1))('whatever happens, both sides agree in the end, seed %i', run)
