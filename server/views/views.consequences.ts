/**
 * A new list gets its first view, and a view keeps the terms of a saved filter that its readers lose. Whoever sees a view or filter hears of its changes, and whoever saw it that it has
 * gone.
 */
import { pick, uniqBy } from 'es-toolkit'
import type { Resources } from '#contract/define'
import type { ListFilter } from '#contract/filters'
import type { List } from '#contract/lists'
import type { ToClient } from '#contract/socket'
import type { ListView } from '#contract/views'
import { isListViewType } from '#shared/views/view-types'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { asKnown } from '../core/as-known'
import type { WriteContext } from '../rights/rights'
import type { Listener } from '../runtime'
import { putFirstView } from './preferred'
import { listViewTable } from './records'
import {
  at,
  findSeen,
  listFilters,
  listViews,
  makeReadScope,
  may,
  type ShelfAddress,
  type ShelfResource,
  showTo,
  workspaceViews,
  write,
} from './shelves'

const actionOf = (before: object | undefined, after: { deprecated_at?: string | null }) =>
  after.deprecated_at ? 'delete' : before ? 'update' : 'create'

/** The message for each listener, from the record as they may know it. */
function pushOf<Name extends ShelfResource>(
  { database, user, now }: Consequence,
  place: ShelfAddress<Name>,
  { before, after }: { before?: Resources[Name]; after: Resources[Name] },
  told: object,
) {
  return (caller: Listener): ToClient | undefined => {
    const sees = makeReadScope({ database, caller }, place)
    const isSeen = sees(after)
    if (!(isSeen || (before && sees(before))) || !may({ database, caller }, place, 'get')) return undefined
    const known = isSeen
      ? showTo({ database, caller }, place, after)
      : ({ ...pick(after, ['id', 'uuid', 'isPublic', 'updated_at']), deprecated_at: now } as Resources[Name])
    return {
      messagetype: 'push',
      action: actionOf(before, known),
      user: user && asKnown(user),
      ...told,
      data: [known],
    } as ToClient
  }
}

/**
 * Views that open with a saved filter show everybody the same entries, also when it is deleted or made private. What a
 * private one asks for comes into its maker's private views alone: anybody can name its number in any other.
 */
function keepTermsInViews(writing: WriteContext, before: ListFilter, after: ListFilter): ResourceChange[] {
  const isDeleted = Boolean(after.deprecated_at && !before.deprecated_at)
  if (!isDeleted && !(before.isPublic && !after.isPublic)) return []
  const isPrivateOfMaker = ({ isPublic, userId }: ListView) => !isPublic && userId === after.userId
  const isLost = (view: ListView) => (before.isPublic ? isDeleted || !isPrivateOfMaker(view) : isPrivateOfMaker(view))
  return listViewTable
    .findAll(writing.database, 'listId = ? AND deprecated_at IS NULL', after.listId)
    .filter(view => view.settings.filterId === after.id && isLost(view))
    .flatMap(view => {
      const settings = { ...view.settings, filter: before.filterTree, filterId: null }
      return write(writing, listViews, view, { settings }).changes
    })
}

export default defineConsequences({
  record({ database, user, now, changes }) {
    const writing = { database, caller: { user }, now }
    const kept = changes.flatMap(({ resource, before, after }) =>
      resource === 'LIST_FILTER' && before && after ? keepTermsInViews(writing, before, after) : [],
    )
    const opensOtherwise = changes.flatMap(({ resource, before, after }) =>
      resource === 'LIST' && after && before?.defaultViewModus !== after.defaultViewModus ? after : [],
    )
    const newLists = changes.flatMap(({ resource, before, after }) =>
      resource === 'LIST' && after && !before ? after : [],
    )
    // A copy brings its views along, and a list may have the view already with which it is to open.
    const lacksFirstView = ({ id, defaultViewModus }: List) =>
      !findSeen(writing, at(listViews, id)).some(
        ({ isPublic, type }) => isPublic && (type === defaultViewModus || !isListViewType(defaultViewModus)),
      )
    const first = uniqBy([...newLists, ...opensOtherwise], ({ id }) => id)
      .filter(lacksFirstView)
      .flatMap(list => putFirstView(writing, list).changes)
    return [...kept, ...first]
  },

  tell(what) {
    const { tell } = what
    for (const { resource, before, after } of what.changes) {
      if (!after) continue
      if (resource === 'VIEW') {
        const { listId: id } = after
        const push = pushOf(what, at(listViews, id), { before, after }, { modelName: 'views', listIdentifier: id })
        tell.viewers('LIST', { id }, push)
      } else if (resource === 'LIST_FILTER') {
        const { listId: id } = after
        const push = pushOf(what, at(listFilters, id), { before, after }, { modelName: 'filters', listIdentifier: id })
        tell.viewers('LIST', { id }, push)
      } else if (resource === 'WORKSPACE_VIEW') {
        const { workspaceId: id } = after
        const push = pushOf(
          what,
          at(workspaceViews, id),
          { before, after },
          { modelName: 'workspaceViews', workspaceIdentifier: id },
        )
        tell.viewers('WORKSPACE', { id }, push)
      } else if (resource === 'USER_VIEW') {
        tell.user(after.userId as number, {
          messagetype: 'push',
          modelName: 'userViews',
          action: actionOf(before, after),
          data: [after],
        })
      }
    }
  },
})
