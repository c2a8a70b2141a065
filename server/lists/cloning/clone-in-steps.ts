/**
 * Copies a long list in many small writes, and others are answered in between. Until it is whole the copy is marked, and
 * nobody opens it. One that fails, or that a restart cuts short, leaves nothing.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { PayloadOf } from '#contract/define'
import type { List } from '#contract/lists'
import { countsMoreThan } from '../../entries/rows'
import { removeUnfinished } from '../../exchange/build-list'
import { log } from '../../log'
import type { RouteCall } from '../../routes'
import { changeList } from '../changing'
import { findRecords } from '../records'
import { cloneStepwise } from './clone-lists'
import type { CloningCall } from './cloning'

/** So many are copied at once before anybody notices. */
const mostAtOnce = 500
/** In milliseconds. A request that came meanwhile needs a few turns until it is answered. */
const pause = 2

type Call = Pick<RouteCall, 'runtime' | 'database' | 'caller' | 'act' | 'write'> & Pick<CloningCall, 'user'>

export async function cloneList(call: Call, id: number, payload: PayloadOf<'CLONE_LIST'>): Promise<List> {
  const { runtime, database, caller, user, write } = call
  const { cloneEntries = true, ...wanted } = payload
  if (!cloneEntries || !countsMoreThan(database, mostAtOnce, [id])) return call.act('CLONE_LIST', { id }, payload)
  // The answer was lost, and the device asks again.
  const [known] = wanted.uuid ? findRecords(database, 'lists', 'uuid = ? AND created_by = ?', wanted.uuid, user.id) : []
  if (known) return known

  let steps: ReturnType<typeof cloneStepwise> | undefined
  const goOn = () =>
    write(({ now }) => {
      const current = { runtime, database, caller, user, now }
      const isFirst = !steps
      steps ??= cloneStepwise(current, [{ id, ...wanted, isBuilding: true }], true)
      const step = isFirst ? steps.next() : steps.next(current)
      return { result: step, changes: step.done ? step.value.changes : step.value }
    })
  const first = await goOn()
  const copy = first.done ? first.value.result[0] : first.value.find(({ resource }) => resource === 'LIST')?.after
  try {
    for (let step = first; !step.done; step = await goOn()) await wait(pause)
    return await write(({ now }) =>
      changeList({ database, caller, now }, (copy as List).id as number, { isBuilding: null }),
    )
  } catch (error) {
    await removeUnfinished(runtime, copy as List).catch(reason =>
      log('An unfinished copy could not be removed', reason),
    )
    throw error
  }
}
