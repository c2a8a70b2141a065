/**
 * Copies much in many small writes, and others are answered in between. Until all is there the new lists are marked, and
 * nobody opens them. A copy that fails, or that a restart cuts short, leaves no list.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { TavrikError } from '#shared/errors/errors'
import { type ResourceChange, usualStepsAtOnce } from '../../action'
import type { CopyingCall } from '../../belongings/define-belongings'
import { countsMoreThan } from '../../entries/rows'
import { removeEmptyFolders, removeUnfinished } from '../../exchange/build-list'
import { log } from '../../log'
import type { Database, Write } from '../../runtime'
import { changeList, type ListChange } from '../changing'
import { inOneWrite, type WantedCopy } from './clone-lists'
import type { CloningSteps } from './cloning'

/** So many are copied at once before anybody notices. */
const maxAtOnce = 500
/** In milliseconds. A request that came meanwhile needs a few turns until it is answered. */
const pause = 2

type Call = Pick<CopyingCall, 'runtime' | 'database' | 'caller' | 'user'> & { write: Write }

const holdMoreThan = (database: Database, count: number, lists: readonly Pick<WantedCopy, 'id'>[]): boolean =>
  countsMoreThan(
    database,
    count,
    lists.map(({ id }) => id),
  )
export const needsSteps = ({ database }: Pick<Call, 'database'>, lists: readonly Pick<WantedCopy, 'id'>[]): boolean =>
  holdMoreThan(database, maxAtOnce, lists)

/** Together with other actions: all or none. */
export function cloneAtOnce<Result>(
  call: CopyingCall,
  lists: readonly Pick<WantedCopy, 'id'>[],
  steps: CloningSteps<ListChange<Result>>,
): { result: Result; changes: ResourceChange[] } {
  if (holdMoreThan(call.database, maxAtOnce * usualStepsAtOnce, lists))
    throw new TavrikError('API_LIMIT_EXCEEDED', 'So much is copied by itself only')
  return inOneWrite(call, steps)
}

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
  const lists = begun.flatMap(change => (change.resource === 'LIST' && change.after ? change.after : []))
  const folders = begun.flatMap(change =>
    change.resource === 'WORKSPACE' && !change.before && change.after ? change.after : [],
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
