/**
 * Random changes by several people, with writes that are refused half-way and commits that fail, beside a naive model.
 * After each, pages, counts and a copy that is synchronised say the same as the model; in the end the database does,
 * too.
 */
import { expect, test, vi } from 'vitest'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { Watermark } from '#contract/synchronization'
import { toValue } from '#shared/entries/rules'
import { makeRandom, type Random } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { HeldLists, heldLists } from './held-lists'

/** An entry as the model has it. */
interface ExpectedEntry {
  title: string
  stage: number
  archived: boolean
}

async function openRun(random: Random) {
  const opened = await openList()
  const { ask, list, field, stages, faults, share } = opened
  const jonas = (await share('jonas', 'listAdmin')).ask
  const [titleKey, stageKey] = [`${field('title').uuid}_text`, `${field('stage').uuid}_categories`] as const
  let model = new Map<string, ExpectedEntry>()

  const entryOf = ({ title, stage }: ExpectedEntry): NewEntry => ({
    ...toValue(titleKey, title),
    ...toValue(stageKey, [stage]),
  })
  const some = (isArchived = false) => {
    const uuids = [...model].filter(([, { archived }]) => archived === isArchived).map(([uuid]) => uuid)
    return uuids.length ? random.pick(uuids) : undefined
  }
  const makeKnown = (): ExpectedEntry => ({
    title: `Task ${random.below(1000)}`,
    stage: random.pick(stages),
    archived: false,
  })
  const named = (uuid: string) => ({ listId: list.listAllId, uuid })

  /** One action, and what it does to the model. */
  const choices: (() => [action: string, identifiers: object, payload: unknown, change: () => void] | undefined)[] = [
    () => {
      const uuid = random.uuid()
      const known = makeKnown()
      return ['CREATE_LIST_ENTRY', named(uuid), entryOf(known), () => void model.set(uuid, known)]
    },
    () => {
      const entries = Array.from({ length: 3 }, () => ({ uuid: random.uuid(), ...makeKnown() }))
      const payload = { entries: entries.map(({ uuid, ...known }) => ({ uuid, ...entryOf(known) })) }
      return [
        'CREATE_LIST_ENTRIES_BULK',
        { listId: list.listAllId },
        payload,
        () => entries.forEach(({ uuid, ...known }) => void model.set(uuid, known)),
      ]
    },
    () => {
      const uuid = some()
      const known = makeKnown()
      return uuid === undefined
        ? undefined
        : ['UPDATE_LIST_ENTRY', named(uuid), entryOf(known), () => void model.set(uuid, known)]
    },
    () => {
      const uuid = some()
      const archive = () =>
        void model.set(uuid as string, { ...(model.get(uuid as string) as ExpectedEntry), archived: true })
      return uuid === undefined ? undefined : ['DEPRECATE_LIST_ENTRY', named(uuid), {}, archive]
    },
    () => {
      const uuid = some(true)
      const restore = () =>
        void model.set(uuid as string, { ...(model.get(uuid as string) as ExpectedEntry), archived: false })
      return uuid === undefined
        ? undefined
        : ['RESTORE_LIST_ENTRIES', { listId: list.listAllId }, { listEntryUuids: [uuid] }, restore]
    },
    () => {
      const uuid = some(true)
      return uuid === undefined ? undefined : ['DELETE_LIST_ENTRY', named(uuid), {}, () => void model.delete(uuid)]
    },
    () => {
      const [value] = [random.pick(stages)]
      const payload = {
        selectAll: true,
        listEntryUuids: [],
        filter: null,
        listElementId: field('stage').id,
        bulkAction: 'set',
        value,
      }
      const change = () =>
        model.forEach((known, uuid) => void (known.archived || model.set(uuid, { ...known, stage: value })))
      return random.next() < 0.8 ? undefined : ['BULK_ACTION_LIST_ENTRIES', { listId: list.listAllId }, payload, change]
    },
  ]

  /** Some of them together, as one that is refused at its end or whose commit fails, or one after the other. */
  async function changeSomething(): Promise<void> {
    const before = new Map(model)
    const asked = Array.from({ length: 1 + random.below(3) }, () => {
      const chosen = random.pick(choices)()
      if (!chosen) return []
      const [action, identifiers, payload, change] = chosen
      change()
      return [{ uuid: random.uuid(), action, identifiers, payload }]
    }).flat()
    const fate = random.next()
    if (fate < 0.15)
      asked.push({ uuid: random.uuid(), action: 'UPDATE_LIST_ENTRY', identifiers: named(random.uuid()), payload: {} })
    else if (fate < 0.25) faults.failNextCommit()
    const { error } = await random.pick([ask, jonas])('POST actions', { actions: asked })
    expect(Boolean(error)).toBe(fate < 0.25)
    if (error) model = before
  }

  const copy = new Map<string, ListEntry>()
  let [mark, deletedMark]: (Watermark | undefined)[] = []
  async function synchronise(): Promise<void> {
    for (let isLast = false; !isLast; ) {
      const { listEntries, nextWatermark } = await jonas(
        'POST lists/:listAllId/entries/sync',
        { watermark: mark, limit: 4 },
        list,
      )
      for (const entry of listEntries) copy.set(entry.uuid, entry)
      mark = nextWatermark ?? mark
      isLast = listEntries.length < 4
    }
    const { listEntries, nextWatermark } = await jonas(
      'POST lists/:listAllId/deleted-entries/sync',
      { watermark: deletedMark },
      list,
    )
    for (const { uuid } of listEntries) copy.delete(uuid)
    deletedMark = nextWatermark ?? deletedMark
  }

  const knownOf = (entry: ListEntry): ExpectedEntry => ({
    title: entry[titleKey] as string,
    stage: entry[stageKey]?.[0] as number,
    archived: Boolean(entry.deprecated_at),
  })
  async function expectAgreement(): Promise<void> {
    const live = [...model.values()].filter(({ archived }) => !archived)
    const stage = random.pick(stages)
    const filter = { AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stage], modus: 'contains' }] } }
    const inStage = live.filter(known => known.stage === stage).map(({ title }) => title)
    expect(await ask('POST lists/:listAllId/entries/filter/total', { filter }, list)).toEqual({
      total: live.length,
      filteredTotal: inStage.length,
    })
    const skip = random.below(5)
    const page = await ask(
      'POST lists/:listAllId/entries/filter',
      { filter, skip, limit: 5, orderBy: { elementId: field('title').id, direction: 'asc' } },
      list,
    )
    expect(page.map(entry => entry.displayString)).toEqual(
      inStage.sort(new Intl.Collator('en').compare).slice(skip, skip + 5),
    )
  }

  return { ...opened, changeSomething, expectAgreement, synchronise, copy, knownOf, getModel: () => model }
}

test.each([1, 2, 3])('seed %i', async seed => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const random = makeRandom(seed)
  const { changeSomething, expectAgreement, synchronise, copy, knownOf, getModel, runtime, listId } =
    await openRun(random)
  for (let count = 0; count < 120; count++) {
    await changeSomething()
    await expectAgreement()
    if (random.next() < 0.3) await synchronise()
  }
  await synchronise()
  expect(new Map([...copy].map(([uuid, entry]) => [uuid, knownOf(entry)]))).toEqual(getModel())
  const inOrder = (lists: HeldLists) =>
    [...lists.open(listId).values()].sort((entry, other) => (entry.uuid < other.uuid ? -1 : 1))
  expect(inOrder(new HeldLists(runtime.database))).toEqual(inOrder(heldLists(runtime.database)))
})
