/**
 * Whatever a store is in the middle of when somebody else changes the open list: the screen ends as the server has it.
 */
import { expect, test } from 'vitest'
import { lookAtList, type ObservedList } from './open-list'

/** Apart, since what a store does for the one could hide that it missed the other. */
const changes = {
  entries: ({ other }: ObservedList) =>
    Promise.all([
      other.renameEntry('a', 'renamed'),
      other.archiveEntry('b'),
      other.deleteEntry('c'),
      other.addEntry('new'),
    ]),
  fields: ({ other }: ObservedList) =>
    Promise.all([other.renameField('a', 'renamed'), other.archiveField('b'), other.addField('new')]),
}

const fields = /lists\/\d+\/elements$/
const view = /views\/preferred$/
const firstPage = /entries\/filter$/
const recentChanges = /recently-changed-resources$/
const times = /multiple-lists\/updated-at$/
const copiedEntries = /\/entries\/sync$/
const copiedAccesses = /lists\/\d+\/accesses$/

type Step = () => unknown
type Moment = (looking: ObservedList, change: Step) => Promise<unknown>
type Copy = 'kept' | 'not kept'

async function prepare({ start, whenKept, dropCopy, network }: ObservedList, copy: Copy): Promise<void> {
  await start()
  await whenKept()
  if (copy === 'not kept') await dropCopy()
  await network.whenQuiet()
}
async function openCalmly({ open, whenShown, network }: ObservedList): Promise<void> {
  open()
  await whenShown()
  await network.whenQuiet()
}

/** Starts on a new device, and answers with what lets the first copy begin. */
async function startBeforeCopy({ network, start }: ObservedList): Promise<Step> {
  const first = network.hold(times, 'request')
  await start()
  await first.reached
  return first.release
}

/** The server has answered, then comes the change, and the store hears of it before it has that answer. */
async function overtake({ network }: ObservedList, address: RegExp, begin: Step, change: Step): Promise<void> {
  const answer = network.hold(address, 'answer')
  await begin()
  await answer.reached
  await change()
  await network.whenQuiet()
  answer.release()
}

const whileOpening =
  (address: RegExp, copy: Copy = 'not kept'): Moment =>
  async (looking, change) => {
    await prepare(looking, copy)
    await overtake(looking, address, looking.open, change)
  }

const beforeJoining =
  (copy: Copy): Moment =>
  async (looking, change) => {
    const { network } = looking
    await prepare(looking, copy)
    network.toServer.close()
    await looking.start()
    await openCalmly(looking)
    await change()
    await network.whenQuiet()
    network.toServer.open()
  }

const withoutSocket =
  (copy: Copy): Moment =>
  async (looking, change) => {
    await prepare(looking, copy)
    await openCalmly(looking)
    looking.network.dropSocket()
    await change()
  }

const whileCatchingUp =
  (address: RegExp, copy: Copy): Moment =>
  async (looking, change) => {
    await prepare(looking, copy)
    await openCalmly(looking)
    await overtake(looking, address, () => looking.other.renameEntry('c', 'first'), change)
  }

const whileCopying =
  (address: RegExp): Moment =>
  async (looking, change) => {
    const beginCopy = await startBeforeCopy(looking)
    await openCalmly(looking)
    await overtake(looking, address, beginCopy, change)
  }

/** An answer from before the change comes when the copy has the change already. */
const afterTheCopy =
  (address: RegExp): Moment =>
  async (looking, change) => {
    const beginCopy = await startBeforeCopy(looking)
    const isOpenBefore = address === recentChanges
    if (isOpenBefore) await openCalmly(looking)
    await overtake(
      looking,
      address,
      isOpenBefore ? () => looking.other.renameEntry('c', 'first') : looking.open,
      async () => {
        await change()
        beginCopy()
        await looking.whenKept()
      },
    )
  }

const moments: Record<string, Moment> = {
  'while the fields are on their way': whileOpening(fields),
  'while the view is on its way': whileOpening(view),
  'while the first entries are on their way': whileOpening(firstPage),
  'while the copy is checked on opening': whileOpening(times, 'kept'),
  'before the socket has joined, without a copy': beforeJoining('not kept'),
  'before the socket has joined, with a copy': beforeJoining('kept'),
  'while the socket is away for a moment, without a copy': withoutSocket('not kept'),
  'while the socket is away for a moment, with a copy': withoutSocket('kept'),
  'while an earlier change is fetched, without a copy': whileCatchingUp(recentChanges, 'not kept'),
  'while an earlier change is fetched, with a copy': whileCatchingUp(copiedEntries, 'kept'),
  'while the fields are copied': whileCopying(fields),
  'while the entries are copied': whileCopying(copiedEntries),
  'while the rest is copied': whileCopying(copiedAccesses),
  'while the new copy is checked': whileCopying(times),
  'before the fields come, which the copy overtakes': afterTheCopy(fields),
  'before the first entries come, which the copy overtakes': afterTheCopy(firstPage),
  'before an earlier change comes, which the copy overtakes': afterTheCopy(recentChanges),
  async 'before the copy, and told after it'(looking, change) {
    const { network } = looking
    const beginCopy = await startBeforeCopy(looking)
    await openCalmly(looking)
    network.toStore.close()
    await change()
    beginCopy()
    await looking.whenKept()
    await network.whenQuiet()
    network.toStore.open()
  },
  async 'just before the copy is dropped'(looking, change) {
    const { network } = looking
    await prepare(looking, 'kept')
    await openCalmly(looking)
    const fetching = network.hold(/entries\/sync$|updated-at$/, 'request')
    await change()
    await fetching.reached
    await network.whenQuiet()
    await looking.dropCopy()
    fetching.release()
  },
  async 'between two visits, without a copy'(looking, change) {
    await prepare(looking, 'not kept')
    await openCalmly(looking)
    await looking.close()
    await change()
    await looking.network.whenQuiet()
    looking.open()
  },
}

test.each(Object.entries(moments))('a change %s', async (_when, moment) => {
  async function play([kind, change]: [string, (looking: ObservedList) => Promise<unknown>]) {
    const looking = await lookAtList()
    await moment(looking, () => change(looking))
    await looking.network.whenQuiet()
    await looking.expectAsOnServer().catch(cause => Promise.reject(new Error(`Missed: ${kind}`, { cause })))
  }
  const outcomes = await Promise.allSettled(Object.entries(changes).map(play))
  const failures = outcomes.flatMap(outcome => (outcome.status === 'rejected' ? outcome.reason : []))
  if (failures.length) throw new AggregateError(failures)
})

test('a view that is made while the views are on their way stays', async () => {
  const looking = await lookAtList()
  const { listId, other } = looking
  await prepare(looking, 'not kept')
  let loaded: Promise<{ name: string }[]> | undefined
  const load = () => {
    loaded = looking.getStore().load('VIEWS', 'load', { listId })
  }
  await overtake(looking, /lists\/\d+\/views$/, load, () => other.addView('new'))
  expect(await loaded).toContainEqual(expect.objectContaining({ name: 'new' }))
})

test('an entry that is deleted does not come back into the copy with an old answer', async () => {
  const looking = await lookAtList()
  await afterTheCopy(firstPage)(looking, () => looking.other.deleteEntry('c'))
  await looking.whenShown()
  const copied = await looking.getStore().load('LIST_ENTRIES', 'load', { listId: looking.listId }, {})
  expect(copied.map(({ displayString }) => displayString)).toEqual(['a', 'b'])
})
