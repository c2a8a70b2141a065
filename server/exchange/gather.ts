/** What goes into an export, whatever its format: only what the person sees. */
import { groupBy, pick } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import type { AllId } from '#contract/define'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ExportedList, ExportedWorkspace } from '#contract/list-exchange'
import { activityTypes } from '#shared/constants/data-model/activities'
import { byHand, findEntries } from '#shared/queries/readable-list'
import { type ActivityPlaces, openActivityReadScope } from '../activities/read-scope'
import { findActivity } from '../activities/records'
import { divide, MadeInParts } from '../core/formats'
import { inPieces, type Work } from '../core/pieces'
import { readListsIn, readWorkspacesIn } from '../lists/changing'
import { getRecord } from '../lists/records'
import { openSeenList, showEntries } from '../queries/seen-list'
import { readSeenRules } from '../recurrence/rules'
import { findRight, listTarget, permits, type ReadContext, requireRight, workspaceTarget } from '../rights/rights'

export interface ExportContents {
  filter?: FilterTree | null
  orderBy?: object | null
  includeDeprecatedEntries?: boolean
  includeComments?: boolean
  includeRecurrences?: boolean
}

/** Not the settings: add-ons keep their keys there, and files travel. */
const described = ['uuid', 'name', 'description', 'resourceType', 'created_at'] as const

interface FoundComment {
  id: number
  listEntryId: number | null
}
/** They are read one after the other while they go out: together they would fill the memory. */
export class GatheredComments extends MadeInParts {
  readonly #byEntry: Record<number, FoundComment[]>
  readonly #read: (found: readonly FoundComment[]) => Iterable<Activity>

  constructor(from: ReadContext, places: ActivityPlaces, isWanted: (found: FoundComment) => boolean = () => true) {
    const { whereSeen, showWithoutEmail } = openActivityReadScope(from)
    const { conditions, values } = whereSeen(places)
    const isComment = `isChat = 1 AND type = ${activityTypes.TYPE.COMMENT} AND deprecated_at IS NULL`
    const rows = from.database
      .prepare(
        `SELECT id, listEntryId FROM activities WHERE ${[...conditions, isComment].join(' AND ')} ORDER BY happened_at, id`,
      )
      .all(...values) as unknown as FoundComment[]
    const found = rows.filter(isWanted)
    function* read(some: readonly FoundComment[]): Generator<Activity> {
      for (const { id } of some) {
        const comment = findActivity(from.database, id)
        if (comment) yield showWithoutEmail(comment)
      }
    }
    super(read(found))
    this.#byEntry = groupBy(found, ({ listEntryId }) => listEntryId ?? 0)
    this.#read = read
  }

  about({ id = 0 }: ListEntry): Activity[] {
    return [...this.#read(this.#byEntry[id] ?? [])]
  }
}

export type GatheredList = Omit<ExportedList, 'comments'> & { comments?: GatheredComments }
export type ExportContext = ReadContext & { work: Work }

export async function gatherList(from: ExportContext, listAllId: AllId, wanted: ExportContents): Promise<GatheredList> {
  const seen = await openSeenList(from, listAllId)
  const { listId, elements } = seen
  const criteria = [wanted.orderBy ?? []].flat()
  const question = {
    filter: wanted.filter,
    orderBy: criteria.length ? criteria : byHand,
    allowDeprecated: wanted.includeDeprecatedEntries,
  }
  const found = from.work(() => findEntries(seen, question).slice())
  const entries: ListEntry[] = []
  function* show() {
    for (const some of divide(found)) {
      entries.push(...showEntries([seen], some))
      yield
    }
  }
  await inPieces(from.work, show())
  const ids = new Set(entries.map(({ id }) => id))
  const isAboutThese = ({ listEntryId }: FoundComment) => listEntryId === null || ids.has(listEntryId)
  return {
    list: pick(getRecord(from.database, 'lists', listId), described),
    elements,
    entries,
    ...(wanted.includeComments && { comments: new GatheredComments(from, { listIds: [listId] }, isAboutThese) }),
    ...(wanted.includeRecurrences && { recurrenceRules: readSeenRules(from, listId) }),
  }
}

/**
 * With the workspaces inside it. Those and the lists that the person may not open are left out. Each list is gathered when
 * the one before has gone out.
 */
export function gatherWorkspace(from: ExportContext, id: number, wanted: ExportContents) {
  const { database } = from
  requireRight(from, workspaceTarget(id), 'getWorkspace')
  async function* gatherLists() {
    for (const { id: listId = 0 } of readListsIn(database, id))
      if (permits(findRight(from, listTarget(listId)), 'getListEntries')) yield await gatherList(from, listId, wanted)
  }
  function* gatherWorkspaces(): Generator<object> {
    for (const { id: innerId = 0 } of readWorkspacesIn(database, id))
      if (permits(findRight(from, workspaceTarget(innerId)), 'getWorkspace'))
        yield gatherWorkspace(from, innerId, wanted)
  }
  return {
    workspace: pick(getRecord(database, 'workspaces', id), described),
    ...(wanted.includeComments && { comments: new GatheredComments(from, { workspaceIds: [id] }) }),
    lists: new MadeInParts(gatherLists()),
    workspaces: new MadeInParts(gatherWorkspaces()),
  } satisfies Partial<Record<keyof ExportedWorkspace, unknown>>
}
