/**
 * Copies much in many small writes, and others are answered in between. Until all is there the new lists are marked, and
 * nobody opens them. A copy that fails, or that a restart cuts short, leaves no list.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { PayloadOf } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import type { CopyingCall } from '../../belongings/define-belongings'
import { countsMoreThan } from '../../entries/rows'
import { removeEmptyFolders, removeUnfinished } from '../../exchange/build-list'
import { log } from '../../log'
import type { RouteCall } from '../../routes'
import { changeList, findMadeLists, type ListChange } from '../changing'
import { getRecord } from '../records'
import { cloneStepwise } from './clone-lists'
import type { CloningSteps } from './cloning'

/** So many are copied at once before anybody notices. */
const maxAtOnce = 500
/** In milliseconds. A request that came meanwhile needs a few turns until it is answered. */
const pause = 2

type Call = Pick<RouteCall, 'runtime' | 'database' | 'caller' | 'act' | 'write'> & Pick<CopyingCall, 'user'>

export const needsSteps = ({ database }: Pick<Call, 'database'>, listIds: readonly number[]): boolean =>
  countsMoreThan(database, maxAtOnce, listIds)

/** `begin` makes its lists in the first step, with `isBuilding`. */
export async function cloneInSteps<Result>(
  { runtime, database, caller, user, write }: Call,
  begin: (call: CopyingCall) => CloningSteps<ListChange<Result>>,
): Promise<Result> {
  let steps: CloningSteps<ListChange<Result>> | undefined
  const goOn = () =>
    write(({ now }) => {
      const current = { runtime, database, caller, user, now }
      const isFirst = !steps
      steps ??= begin(current)
      const step = isFirst ? steps.next() : steps.next(current)
      return { result: step, changes: step.done ? step.value.changes : step.value }
    })
  let step = await goOn()
  const begun = step.done ? step.value.changes : step.value
  const lists = begun.flatMap(change => (change.resource === 'LIST' && change.after ? (change.after as List) : []))
  const folders = begun.flatMap(change =>
    change.resource === 'WORKSPACE' && !change.before && change.after ? (change.after as Workspace) : [],
  )
  try {
    while (!step.done) {
      await wait(pause)
      step = await goOn()
    }
    await write(({ now }) => ({
      result: undefined,
      changes: lists.flatMap(({ id }) => changeList({ database, caller, now }, id, { isBuilding: null }).changes ?? []),
    }))
    return step.value.result
  } catch (error) {
    try {
      for (const list of lists) await removeUnfinished(runtime, list)
      await removeEmptyFolders(runtime, folders)
    } catch (reason) {
      log('An unfinished copy could not be removed', reason)
    }
    throw error
  }
}

export async function cloneList(call: Call, id: number, payload: PayloadOf<'CLONE_LIST'>): Promise<List> {
  const { cloneEntries = true, ...wanted } = payload
  if (!cloneEntries || !needsSteps(call, [id])) return call.act('CLONE_LIST', { id }, payload)
  // The answer was lost, and the device asks again.
  const [known] = findMadeLists(call, [wanted])
  if (known) return known
  const [copy] = await cloneInSteps(call, current =>
    cloneStepwise(current, [{ id, ...wanted, isBuilding: true }], true),
  )
  return getRecord(call.database, 'lists', copy?.id as number)
}
