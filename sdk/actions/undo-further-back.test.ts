/** Whoever takes back more than their last change leaves what a colleague has decided in between. */
import { difference, isEqual } from 'es-toolkit'
import { expect, test } from 'vitest'
import type { Activity } from '#contract/activities'
import type { EntryValues } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { planValueUndo } from '#shared/activities/undo-change'
import { toValue } from '#shared/entries/rules'
import { createUUID, makeRandom } from '#shared/utils/random'
import type { AnyAction } from '../interfaces'
import { openTeam } from '../testing/team'

async function openTask() {
  const team = await openTeam()
  const { addField, field, stages, read } = team
  const names = ['K1', 'K2', 'K3', 'K4'].map(name => ({ name, uuid: crypto.randomUUID(), colorHex: '#ff0000' }))
  const element = await addField('Categories', { multiple: true, predefinedCategories: names })
  const labels = (element.elementData?.predefinedCategories ?? []).map(({ id }) => id) as number[]
  const due = `${field('dueDate')?.uuid ?? (await addField('Date')).uuid}_date` as const
  const price = `${(await addField('Number')).uuid}_number` as const
  const stage = `${field('stage').uuid}_categories` as const
  const at = async (uuid: string, name: string): Promise<unknown> => (await read(uuid))[name as 'uuid']
  return { ...team, at, element, labels, label: `${element.uuid}_categories` as const, due, price, stage, stages }
}

test('a second undo leaves the value that a colleague has chosen between two own changes', async () => {
  const { mara, due, price, stage, stages, field, create, update, act, byJonas, undo, at, told, listId, faults } =
    await openTask()
  const move = (uuid: string, value: unknown) =>
    act({
      action: 'REORDER_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { beforeAnchorUuid: null, elementIdX: field('stage').id, valuesX: value },
    } as AnyAction)
  const write = (name: string) => (uuid: string, value: unknown) => update(uuid, { [name]: value })
  const days = ['2031-02-05', '2031-02-09', '2031-02-11']
  const cases: [name: string, write: (uuid: string, value: unknown) => Promise<string>, values: unknown[]][] = [
    [due, write(due), days],
    [price, write(price), [5, 9, 11]],
    [stage, write(stage), [[stages[1]], [stages[2]], [stages[0]]]],
    [stage, move, [[stages[1]], [stages[2]], [stages[0]]]],
  ]
  for (const [name, change, [first, theirs, last]] of cases) {
    const [uuid] = await create('Poster')
    const known = told().length
    const earlier = await change(uuid, first)
    await byJonas(uuid, { [name]: theirs } as EntryValues)
    await mara.catchUp()
    const later = await change(uuid, last)
    await undo(later)
    expect([name, await at(uuid, name), told().slice(known)]).toEqual([name, theirs, []])
    // The answer gets lost, and the same is asked for again.
    faults.loseNextAnswer('*')
    await undo(earlier)
    expect([name, await at(uuid, name), told().slice(known)]).toEqual([name, theirs, ['CHANGED_SINCE']])
  }
  mara.end()
})

test('of several labels only the own one goes, from the history too, and comes back beside the others', async () => {
  const { mara, jonas, element, label, labels, create, list, update, byJonas, undo, at, told, ask } = await openTask()
  const [uuid] = await create('Poster')
  const ofEntry = { ...list, entryAllId: uuid }
  const [one, two, three, four] = labels as [number, number, number, number]
  const set = (...ids: number[]) => update(uuid, { [label]: ids, seen: { [label]: mara.find(uuid)?.[label] ?? [] } })
  await set(one)
  await set(one, two)
  await byJonas(uuid, toValue(label, [one, two, three]))
  await mara.catchUp()
  await set(one, two, three, four)
  const { activities } = await ask('GET lists/:listAllId/entries/:entryAllId/activities', ofEntry)
  const [, added] = activities.filter(({ changedData }) => changedData && 'categories' in changedData).toReversed()
  await update(uuid, planValueUndo(added as Activity, element, mara.find(uuid)))
  expect([await at(uuid, label), told()]).toEqual([[one, three, four], []])

  await set()
  for (const held of [[], [one]]) {
    await set(...held)
    const action = await set(...held, two)
    await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', toValue(label, [...held, two, three]), ofEntry)
    const { addToTargetStack } = await mara.optimisticState.revertAction({ uuid: action })
    await mara.catchUp()
    expect(await at(uuid, label)).toEqual([...held, three])
    await undo(addToTargetStack[0] as string)
    expect(new Set((await at(uuid, label)) as number[])).toEqual(new Set([...held, two, three]))
  }
  expect(told()).toEqual([])
  mara.end()
})

test('a file that was copied between its names goes back through all of them, and then out of its task', async () => {
  const { mara, create, act, undo, read, told, field, listId } = await openTask()
  const elementUuid = field('files').uuid
  const [uuid] = await create('Offer')
  const at = { listId, uuid }
  const held = () => (mara.find(uuid)?.[`${elementUuid}_filesData`] ?? []) as StoredFile[]
  const names = async () => ((await read(uuid))[`${elementUuid}_filesData`] as StoredFile[]).map(file => file.fileName)
  const ofFile = (action: string, payload: object = {}) =>
    act({ action, identifiers: at, payload: { fileId: held()[0]?.id, elementUuid, ...payload } } as AnyAction)
  const done = [
    await act({
      action: 'UPLOAD_FILE_FOR_LIST_ENTRY',
      identifiers: at,
      payload: { uuid: createUUID(), file: new File(['Offer'], 'offer.txt'), elementUUID: elementUuid },
    }),
  ]
  for (const fileName of ['May.txt', 'June.txt']) {
    const copying = { listEntryUuids: [uuid], targetListId: listId, deprecateSourceEntries: false }
    await act({ action: 'MOVE_LIST_ENTRIES_TO_LIST', identifiers: { listId }, payload: copying } as AnyAction)
    done.push(await ofFile('UPDATE_LIST_ENTRY_FILE', { updateParams: { fileName } }))
  }
  done.push(await ofFile('DEPRECATE_LIST_ENTRY_FILE'))
  const seen = []
  for (const action of done.toReversed()) {
    await undo(action)
    seen.push(await names())
  }
  expect([seen, told()]).toEqual([[['June.txt'], ['May.txt'], ['offer.txt'], []], []])
  mara.end()
})

/** What Mara did, and whether Jonas has decided on the same since. */
interface OwnChange {
  name: 'price' | 'label'
  action: string
  before: number[]
  made: number[]
  isDecidedSince?: boolean
}

test.each([101, 108, 110, 112])(
  'whoever goes back and forth, in whatever order, only moves their own, seed %i',
  async seed => {
    const random = makeRandom(seed)
    const { mara, label, labels, price, create, list, update, jonas, at } = await openTask()
    const [uuid] = await create('Poster')
    const keys = { price, label }
    const model: Record<OwnChange['name'], number[]> = { price: [], label: [] }
    const asValue = (name: OwnChange['name'], held: number[]) =>
      ({ [keys[name]]: name === 'price' ? (held[0] ?? null) : held }) as EntryValues
    let done: OwnChange[] = []
    let undone: OwnChange[] = []
    const change = (name: OwnChange['name']) => {
      const [held, one] = [model[name], random.pick(labels)]
      if (name === 'price') return [random.below(1000)]
      return held.includes(one) ? held.filter(id => id !== one) : [...held, one]
    }
    async function revert(from: OwnChange[], to: OwnChange[]): Promise<void> {
      const last = from.pop()
      if (!last) return
      const { name, before, made, isDecidedSince } = last
      const held = model[name]
      const joined = [...held.filter(id => before.includes(id) || !made.includes(id)), ...difference(before, made)]
      if (name === 'label') model.label = [...new Set(joined)]
      else if (isEqual(held, made) || !isDecidedSince) model.price = before
      const { addToTargetStack } = await mara.optimisticState.revertAction({ uuid: last.action })
      to.push({ name, action: addToTargetStack[0] as string, before: held, made: model[name] })
    }
    const steps = {
      async change() {
        const name = random.pick(['price', 'label'] as const)
        const [before, made] = [model[name], change(name)]
        model[name] = made
        done.push({ name, before, made, action: await update(uuid, asValue(name, made)) })
        undone = []
      },
      async hearOfJonas() {
        const name = random.pick(['price', 'label'] as const)
        model[name] = change(name)
        const values = asValue(name, model[name])
        await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', values, { ...list, entryAllId: uuid })
        const noted = (each: OwnChange) => (each.name === name ? { ...each, isDecidedSince: true } : each)
        done = done.map(noted)
        undone = undone.map(noted)
      },
      undo: () => revert(done, undone),
      undoAgain: () => revert(done, undone),
      redo: () => revert(undone, done),
    }
    const log: string[] = []
    for (let count = 0; count < 60; count++) {
      const [name, step] = random.pick(Object.entries(steps))
      await step()
      await mara.catchUp()
      log.push(`${name}: ${JSON.stringify(model)}`)
      const held = [[(await at(uuid, price)) ?? []].flat(), ((await at(uuid, label)) as number[] | null) ?? []]
      expect(
        held.map(ids => ids.toSorted()),
        log.join('\n'),
      ).toEqual([model.price, model.label.toSorted()])
    }
    mara.end()
  },
)
