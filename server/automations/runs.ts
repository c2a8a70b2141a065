/** Runs of automations that are due: written in the commit of the change that set them off. */
import { isEqual } from 'es-toolkit'
import type { Automation } from '#contract/automations'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { automation as limits } from '#shared/constants/data-model/expressions'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { constantOf } from '#shared/expressions/nodes'
import { compileFilter } from '#shared/filters/filter-entries'
import type { FilterTree } from '#shared/filters/filter-tree'
import { readAccount } from '../accounts/people'
import type { Consequence } from '../consequences'
import { remembered } from '../core/remembered'
import { table } from '../core/table'
import { heldLists } from '../entries/held-lists'
import type { Database } from '../runtime'
import { automations } from './automations'

declare module '../runtime' {
  interface Caller {
    /** The runs that led here, each by its automation and its entry. */
    chain?: readonly string[]
  }
}

export interface DueRun {
  id: number
  automationId: number
  listId: number
  entryUuid: string
  triggered_at: string
  /** Those that led to it, and itself. */
  chain: readonly string[]
  /** The entries on which its actions have worked, by the actions' uuids. */
  done: Readonly<Record<string, { listId: number; uuid: string }>>
}
export const dueRuns = table<DueRun>('automationRuns', { objects: ['chain', 'done'] })

export const isStopped = ({ active, deprecated_at, consecutiveErrorCount }: Automation): boolean =>
  !active || Boolean(deprecated_at) || consecutiveErrorCount >= limits.MAX_CONSECUTIVE_ERROR_COUNT

const readWatching = remembered(['automations'], (database, _: 'all') =>
  automations.findAll(database, 'active AND deprecated_at IS NULL ORDER BY id').filter(rule => !isStopped(rule)),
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
}

/** Tells which changes of its list set a rule off. */
function compileTrigger(database: Database, { trigger, stepsBy }: Automation, now: string) {
  const { type, inputs } = trigger
  const { elements, elementsByUuid } = heldLists(database).open(constantOf(inputs.listId) as number)
  if (type === 'created-entry-trigger') return ({ before }: EntryChange) => !before
  if (type === 'updated-entry-trigger') {
    const uuids = (constantOf(inputs.elementUUIDs) ?? []) as readonly string[]
    const watched = uuids.length ? elements.filter(({ uuid }) => uuids.includes(uuid)) : elements
    return ({ before, after }: EntryChange) =>
      before !== undefined && watched.some(element => hasChanged(element, before, after))
  }
  const currentUser = stepsBy ? readAccount(database, stepsBy) : null
  const context = { listElementsByUuid: elementsByUuid, currentUser, userTagAssignments: [], now: Date.parse(now) }
  const [from, to] = [inputs.fromFilter, inputs.toFilter].map(node => {
    const filter = constantOf(node) as FilterTree | undefined
    return filter && compileFilter(filter, context)
  })
  // Who meets a filter already does not begin to meet it.
  return ({ before, after }: EntryChange) =>
    (before ? (from?.(before) ?? true) : !from) && (to ? to(after) && !(before && to(before)) : !from?.(after))
}

export const findDueRun = (database: Database): DueRun | undefined =>
  dueRuns.findAll(database, 'TRUE ORDER BY id LIMIT 1')[0]

/** More at once would hold everybody up. */
const mostAtOnce = 100_000

/** What comes with a new list sets nothing off. */
export function scheduleRuns({ database, changes, caller, now }: Consequence): void {
  const newLists = new Set(
    changes.flatMap(({ resource, before, after }) => (resource === 'LIST' && !before && after ? after.id : [])),
  )
  const byEntry = new Map<string, EntryChange>()
  for (const { resource, before, after } of changes) {
    if (resource !== 'LIST_ENTRY' || !after || newLists.has(after.listId)) continue
    const key = `${after.listId} ${after.uuid}`
    byEntry.set(key, { before: byEntry.has(key) ? byEntry.get(key)?.before : before, after })
  }
  if (!byEntry.size) return
  let count = 0
  for (const rule of readWatching(database, 'all')) {
    const listId = constantOf(rule.trigger.inputs.listId)
    const concerned = [...byEntry.values()].filter(({ after }) => after.listId === listId && !after.deprecated_at)
    if (!concerned.length) continue
    const isSetOff = compileTrigger(database, rule, now)
    for (const change of concerned) {
      const { uuid } = change.after
      const own = `${rule.id} ${uuid}`
      // Once an entry in one chain: so two rules that set each other off come to rest.
      if (caller.chain?.includes(own) || !isSetOff(change)) continue
      if (++count > mostAtOnce) throw new TavrikError('API_LIMIT_EXCEEDED', 'This would set off too many automations')
      dueRuns.add(database, {
        automationId: rule.id as number,
        listId: change.after.listId,
        entryUuid: uuid,
        triggered_at: now,
        chain: [...(caller.chain ?? []), own],
        done: {},
      })
    }
  }
}
