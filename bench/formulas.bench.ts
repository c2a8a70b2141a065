/**
 * One edit in a list of 10,000 entries with five formulas against the same in a list of 100; and how many values differ
 * from a full recomputation after random changes in three lists that rest on each other.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { makeRandom } from '#shared/utils/random'
import { accounts } from '../server/accounts'
import { readElements } from '../server/elements/elements'
import { add, aggregate, constant, held, numberOf, openLinkedLists } from '../server/elements/testing'
import type { Caller, Runtime } from '../server/runtime'
import { start } from '../server/server'
import { makeList } from './lists'
import { compare, type Figure } from './measure'

/**
 * Must not exceed the entries of the shorter list, since each edit takes an entry of its own.
 */
const editsEach = 50

/**
 * Builds the list and hands back just the edits as a function, so that the building stays out of
 * the measured time.
 */
async function makeEditing(runtime: Runtime, token: string, caller: Caller, count: number) {
  // Seeded with the count, so that a list of the same length gets the same ids and numbers each
  // time.
  const random = makeRandom(count)
  const act = runtime.actAs(caller)
  const { listId, uuids } = await makeList(runtime, [token], count)
  const addNumber = async (formulaData?: object) => {
    const uuid = random.uuid()
    const elementcategory = elementcategoriesByName.Number.id
    await act('CREATE_LIST_ELEMENT', { listId, uuid }, { name: 'Number', elementcategory, formulaData })
    return { uuid }
  }
  // A plain number without a formula. It is the one that the edits change and that the formulas
  // start from.
  const hours = await addNumber()
  const subentries = readElements(runtime.database, listId).find(
    ({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id,
  )
  let last = hours
  for (const place of range(5)) {
    // The formulas form a chain in which each holds the one before, plus 1; the first two also add
    // its sum over the subentries. An edit of the hours therefore runs through all five: when the
    // second gives 20, the others give 21, 22 and 23.
    const below = subentries && place < 2 ? [aggregate('number', 'sum', subentries, last)] : []
    last = await addNumber({ expression: numberOf(add(held(last), constant(1), ...below)) })
  }
  return async () => {
    // The same first fifty entries in each call, with new random values.
    for (const place of range(editsEach)) {
      const uuid = uuids[place] as string
      await act('UPDATE_LIST_ENTRY', { listId, uuid }, toValue(`${hours.uuid}_number`, random.below(1000)))
    }
  }
}

export default async function formulas(): Promise<Figure[]> {
  // A folder of its own, so that the data is written to disk and no earlier run is found there.
  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const server = await start({ port: 0, data })
  const { runtime } = server
  const token = accounts(runtime).signInSample('mara')
  const caller = accounts(runtime).findCaller(token) as Caller
  try {
    const long = await makeEditing(runtime, token, caller, 10_000)
    const short = await makeEditing(runtime, token, caller, 100)
    // Both lists live in the same runtime and have the same formulas, so that their length is what
    // sets them apart.
    const change = await compare('change-10000', long, short)
    const lists = await openLinkedLists(runtime, caller, makeRandom(1))
    // One change after another, from a fixed seed. The comparison comes after the last, so an
    // error that stays behind from any of them is still found.
    for (const _ of range(1000)) await lists.change()
    return [change, { name: 'mismatches', value: lists.findMismatches().length }]
  } finally {
    // The server has to stop before its folder is removed, as it works with the files in it.
    await server.stop()
    rmSync(data, { recursive: true })
  }
}
