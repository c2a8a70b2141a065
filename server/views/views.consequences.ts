/**
 * A new list gets its first view. Whoever sees a view or filter hears of its changes, and whoever saw it that it has
 * gone.
 */
import { pick, uniqBy } from 'es-toolkit'
import type { Resources } from '#contract/define'
import type { List } from '#contract/lists'
import type { ToClient } from '#contract/socket'
import { isListViewType } from '#shared/views/view-types'
import { type Consequence, defineConsequences } from '../consequences'
import { asKnown } from '../core/as-known'
import type { Listener } from '../runtime'
import { putFirstView } from './preferred'
import {
  at,
  findSeen,
  listFilters,
  listViews,
  makeSight,
  may,
  type ShelfAddress,
  type ShelfResource,
  showTo,
  workspaceViews,
} from './shelves'

const actionOf = (before: object | undefined, after: { deprecated_at?: string | null }) =>
  after.deprecated_at ? 'delete' : before ? 'update' : 'create'

/** The message for each listener, from the record as they may know it. */
function pushOf<Name extends ShelfResource>(
  { database, user, now }: Consequence,
  place: ShelfAddress<Name>,
  { before, after }: { before?: Resources[Name]; after: Resources[Name] },
  wrap: (data: Resources[Name][]) => object,
) {
  return (caller: Listener): ToClient | undefined => {
    const sees = makeSight({ database, caller }, place)
    const isSeen = sees(after)
    if (!(isSeen || (before && sees(before))) || !may({ database, caller }, place, 'get')) return undefined
    const known = isSeen
      ? showTo({ database, caller }, place, after)
      : ({ ...pick(after, ['id', 'uuid', 'isPublic', 'updated_at']), deprecated_at: now } as Resources[Name])
    return {
      messagetype: 'push',
      action: actionOf(before, known),
      user: user && asKnown(user),
      ...wrap([known]),
    } as ToClient
  }
}

export default defineConsequences({
  record({ database, user, now, changes }) {
    const writing = { database, caller: { user }, now }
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
    return uniqBy([...newLists, ...opensOtherwise], ({ id }) => id)
      .filter(lacksFirstView)
      .flatMap(list => putFirstView(writing, list).changes)
  },

  tell(what) {
    const { tell } = what
    for (const { resource, before, after } of what.changes) {
      if (!after) continue
      if (resource === 'VIEW') {
        const { listId: id } = after
        const push = pushOf(what, at(listViews, id), { before, after }, data => ({
          modelName: 'views',
          listIdentifier: id,
          data,
        }))
        tell.viewers('LIST', { id }, push)
      } else if (resource === 'LIST_FILTER') {
        const { listId: id } = after
        const push = pushOf(what, at(listFilters, id), { before, after }, data => ({
          modelName: 'filters',
          listIdentifier: id,
          data,
        }))
        tell.viewers('LIST', { id }, push)
      } else if (resource === 'WORKSPACE_VIEW') {
        const { workspaceId: id } = after
        const push = pushOf(what, at(workspaceViews, id), { before, after }, data => ({
          modelName: 'workspaceViews',
          workspaceIdentifier: id,
          data,
        }))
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
