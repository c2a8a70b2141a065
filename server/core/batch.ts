import { setTimeout as wait } from 'node:timers/promises'
import { groupBy, pick } from 'es-toolkit'
import { checked } from '#contract/check'
import type { ActionName, ResourceName, Resources } from '#contract/define'
import type { ReplacedInEntry, UpdatedEntry } from '#contract/entries'
import type { ReplacedName } from '#contract/lists'
import type { Routes } from '../routes'
import type { Acting } from './acting'
import { actDivisibly } from './divisible'
import { tellOfLeft } from './left-alone'
import { openRecords } from './records'

const maxReadAtOnce = 1000

const described = {
  uuid: { type: 'string' },
  action: { type: 'string' },
  identifiers: { type: 'object' },
  payload: { type: 'any' },
} as const

/** What they have replaced stands in the answer to each of them: to a change of one entry or of many, or to a new name. */
function findReplaced(result: unknown): (ReplacedInEntry | ReplacedName)[] {
  const named = (result ?? {}) as ReplacedName
  if (named.replacedName !== undefined) return [pick(named, ['id', 'uuid', 'name', 'replacedName'])]
  const { entry, ...updated } = (result ?? {}) as UpdatedEntry
  const changed: ReplacedInEntry[] = Array.isArray(result) ? result : entry ? [{ ...entry, ...updated }] : []
  return changed
    .filter(({ replacedText, replacedValues }) => replacedText || replacedValues)
    .map(each => pick(each, ['listId', 'uuid', 'displayString', 'replacedText', 'replacedValues']))
}

/** Several actions at once. The answer holds the records that they changed, each once and as it is now. */
export const batchRoute = (acting: Acting): Routes => ({
  'POST actions': async ({ caller, tell, database, body }) => {
    const asked = body.actions.map(each => {
      const { uuid, action, identifiers, payload } = checked(each, described)
      return { uuid, action: action as ActionName, identifiers, payload }
    })
    const { done, refused } = body.isDivisible
      ? await actDivisibly(acting, { caller, tell }, asked)
      : { done: await acting.actTogether({ caller, tell }, asked), refused: [] }
    tellOfLeft(database, { caller, tell }, done)
    const keys = new Map(done.flatMap(({ records }) => records).map(key => [JSON.stringify(key), key]))
    // Reading and writing out so many holds others up as well, so these are heard in between.
    if (keys.size > maxReadAtOnce) await wait(1)
    const readRecord = openRecords({ database, caller })
    const read = <Name extends ResourceName>(resource: Name) => {
      const records = [...keys.values()].filter(([name]) => name === resource).map(readRecord)
      return records.filter(record => record !== undefined) as Resources[Name][]
    }
    const replaced = done.flatMap(({ result }) => findReplaced(result))
    return {
      entriesPerList: groupBy(read('LIST_ENTRY'), entry => entry.listId),
      lists: read('LIST'),
      workspaces: read('WORKSPACE'),
      currentUser: read('CURRENT_USER')[0],
      ...(refused.length && { refused: refused.map(({ uuid, error }) => ({ uuid, error: error.toRecord() })) }),
      ...(replaced.length && { replaced }),
    }
  },
})
