/** Runs of automations that are due: written in the commit of the change that set them off. */
import { isEqual } from 'es-toolkit'
import type { Automation } from '#contract/automations'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { runFailures } from '#shared/automations/failures'
import { automation as limits } from '#shared/constants/data-model/expressions'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { constantOf } from '#shared/expressions/nodes'
import { isFilterTree } from '#shared/filters/check-tree'
import { compileFilter } from '#shared/filters/filter-entries'
import { runAside } from '../aside'
import type { Consequence } from '../consequences'
import { remembered } from '../core/remembered'
import { table } from '../core/table'
import { showAsItStood } from '../entries/as-it-stood'
import { heldLists } from '../entries/held-lists'
import { findVisibleList, type VisibleList } from '../entries/visible-list'
import { actingFor } from '../rights/lent'
import type { Database } from '../runtime'
import { automations, mayWatch, mayWatchAll } from './automations'
import { awaitsTitle, forgetBegun, isBegun, noteBegun } from './begun-entries'

declare module '../runtime' {
  interface Caller {
    /** The runs that led here, each by its automation and its entry. */
    chain?: readonly string[]
  }
}

export interface DueRun {
  id: number
  automationId: number
  /** Who saved the steps of its rule; zero for somebody who is gone. */
  stepsBy: number
  listId: number
  entryUuid: string
  triggered_at: string
  /** Those that led to it, and itself. */
  chain: readonly string[]
  /** The entries on which its actions have worked, by the actions' uuids. */
  done: Readonly<Record<string, { listId: number; uuid: string }>>
  /** Nobody knows whether its rule was set off. It fails, so that whoever looks after the rule learns of it. */
  fault: string | null
}
export const dueRuns = table<DueRun>('automationRuns', { objects: ['chain', 'done'] })

export const isStopped = ({ active, deprecated_at, consecutiveErrorCount }: Automation): boolean =>
  !active || Boolean(deprecated_at) || consecutiveErrorCount >= limits.MAX_CONSECUTIVE_ERROR_COUNT

const findWatching = remembered(['automations'], (database, listId: number) =>
  automations
    .findAll(
      database,
      `"trigger" ->> '$.inputs.listId.value' = ? AND active = 1 AND deprecated_at IS NULL ORDER BY id`,
      listId,
    )
    .filter(rule => !isStopped(rule)),
)

/** Values that only follow from others, such as the place in a tree, set nothing off. */
const followsOnly = ['searchText', 'parents', 'path', 'sortOrder', 'connected']
const hasChanged = ({ uuid, elementcategory }: ListElement, before: ListEntry, after: ListEntry): boolean =>
  Object.entries(elementcategoriesById[elementcategory].businessDataDefinition).some(([key, definition]) => {
    const name = `${uuid}_${key}` as keyof ListEntry
    return (
      definition.createColumnInDatabase &&
      !followsOnly.includes(key) &&
      !isEqual(before[name] ?? null, after[name] ?? null)
    )
  })

interface EntryChange {
  before: ListEntry | undefined
  after: ListEntry
  /** It carries on another one: the next date of a series, or what has moved here. Nobody has created it. */
  isSuccessor: boolean
  /** Nobody has typed its title yet. */
  isUnnamed: boolean
}

const listOf = ({ trigger }: Automation) => constantOf(trigger.inputs.listId) as number

type ChangeTest = (change: EntryChange) => boolean

/** Tells which changes of its list set a rule off, as far as whoever saved its steps sees them today. */
function compileTrigger(database: Database, rule: Automation, now: string): ChangeTest {
  const { trigger, stepsBy, organizationId } = rule
  const listId = listOf(rule)
  const caller = actingFor(database, stepsBy, 'automationId', rule.id)
  const { user } = caller
  const from = { database, caller }
  if (!user || mayWatchAll(from, organizationId))
    return compileChangeTest(trigger, heldLists(database).open(listId), user, now)
  const sight = findVisibleList(from, listId)
  // The run will fail, and so say that they have lost the list. When it does says nothing of what stands there.
  if (!sight || !mayWatch(from, organizationId, listId))
    return change => trigger.type !== 'created-entry-trigger' || isCreated(change)
  const isSetOff = compileChangeTest(trigger, sight, user, now)
  return change =>
    sight.sees(change.after) &&
    isSetOff({
      ...change,
      before: change.before && showAsItStood(sight, change.before),
      after: showAsItStood(sight, change.after),
    })
}
const isCreated = ({ before, isSuccessor }: EntryChange) => !before && !isSuccessor

function compileChangeTest(
  { type, inputs }: Automation['trigger'],
  { elements, elementsByUuid }: Pick<VisibleList, 'elements' | 'elementsByUuid'>,
  currentUser: User | undefined,
  now: string,
): ChangeTest {
  if (type === 'created-entry-trigger') return isCreated
  if (type === 'updated-entry-trigger') {
    const uuids = (constantOf(inputs.elementUUIDs) ?? []) as readonly string[]
    const watched = uuids.length ? elements.filter(({ uuid }) => uuids.includes(uuid)) : elements
    return ({ before, after }: EntryChange) =>
      before !== undefined && watched.some(element => hasChanged(element, before, after))
  }
  const context = { listElementsByUuid: elementsByUuid, currentUser, userTagAssignments: [], now: Date.parse(now) }
  const [from, to] = [inputs.fromFilter, inputs.toFilter].map(node => {
    const filter = constantOf(node)
    if (!filter) return undefined
    if (!isFilterTree(filter)) throw new TavrikError('API_VALIDATION_FAILED', 'The filter has no known form')
    return compileFilter(filter, context)
  })
  return ({ before, after }: EntryChange) => {
    const wasMeant = before ? (from?.(before) ?? true) : !from
    const hasLeft = !from?.(after)
    if (!wasMeant || !to) return wasMeant && hasLeft
    // Who meets a filter already does not begin to meet it, but may leave the other one now.
    return to(after) && (!before || !to(before) || (from !== undefined && hasLeft))
  }
}

/** The changes of which rules hear. An entry that was only begun is created by the first change of a value. */
function findHeard(database: Database, change: EntryChange): EntryChange[] {
  const { before, after, isUnnamed } = change
  const id = after.id as number
  if (!before && isUnnamed && !after.displayString) {
    noteBegun(database, id)
    return []
  }
  if (!before || !isBegun(database, id)) return [change]
  const { elements } = heldLists(database).open(after.listId)
  if (after.deprecated_at || !elements.some(element => hasChanged(element, before, after))) return []
  forgetBegun(database, id)
  return [{ ...change, before: undefined }]
}

const faults = { broken: runFailures.TRIGGER_BROKEN, tooMuch: runFailures.TRIGGER_TOO_SLOW } as const

/** More at once would hold everybody up. */
const maxAtOnce = 100_000

/** What comes with a new list sets nothing off. */
export function scheduleRuns({ database, changes, caller, now, causeOf }: Consequence): void {
  const newLists = new Set(
    changes.flatMap(({ resource, before, after }) => (resource === 'LIST' && !before && after ? after.id : [])),
  )
  const byEntry = new Map<string, EntryChange>()
  for (const change of changes) {
    if (change.resource !== 'LIST_ENTRY' || change.setsNothingOff) continue
    const { before, after, origin } = change
    if (!after || newLists.has(after.listId)) continue
    const key = `${after.listId} ${after.uuid}`
    const earlier = byEntry.get(key)
    byEntry.set(key, {
      before: earlier ? earlier.before : before,
      after,
      isSuccessor: earlier?.isSuccessor || origin?.by === 'move' || origin?.by === 'repetition',
      isUnnamed: earlier?.isUnnamed || (!before && awaitsTitle(causeOf(change))),
    })
  }
  if (!byEntry.size) return
  const changedLists = new Set([...byEntry.values()].map(({ after }) => after.listId))
  const rules = [...changedLists].flatMap(listId => findWatching(database, listId))
  const watchedLists = new Set(rules.map(listOf))
  const heard = [...byEntry.values()]
    .filter(({ after }) => watchedLists.has(after.listId))
    .flatMap(change => findHeard(database, change))
  let count = 0
  for (const rule of rules) {
    const listId = listOf(rule)
    const concerned = heard.filter(({ after }) => after.listId === listId && !after.deprecated_at)
    if (!concerned.length) continue
    const aside = {
      about: 'The trigger of an automation',
      whose: `${rule.stepsBy} ${listId}`,
      changes: concerned.length,
    }
    const outcome = runAside(aside, () => concerned.filter(compileTrigger(database, rule, now)))
    const fault = 'failure' in outcome ? faults[outcome.failure] : null
    for (const change of 'result' in outcome ? outcome.result : concerned.slice(0, 1)) {
      const { uuid } = change.after
      const own = `${rule.id} ${uuid}`
      // Once an entry in one chain: so two rules that set each other off come to rest.
      if (caller.chain?.includes(own)) continue
      if (++count > maxAtOnce) throw new TavrikError('API_LIMIT_EXCEEDED', 'This would set off too many automations')
      dueRuns.add(database, {
        automationId: rule.id,
        stepsBy: rule.stepsBy ?? 0,
        listId: change.after.listId,
        entryUuid: uuid,
        triggered_at: now,
        chain: [...(caller.chain ?? []), own],
        done: {},
        fault,
      })
    }
  }
}
