/** Which view opens when somebody comes to a list, or asks for a personal view by its type. What is missing is made. */
import { pick } from 'es-toolkit'
import type { QueryOf } from '#contract/define'
import type { List } from '#contract/lists'
import { requestHeaders } from '#contract/socket'
import type { ListView, UserView } from '#contract/views'
import { createUUID } from '#shared/utils/random'
import { isListViewType, viewTypes } from '#shared/views/view-types'
import { getRecord } from '../lists/records'
import { findRight, listTarget, permits, type ReadContext, type WriteContext } from '../rights/rights'
import type { AnyCall } from '../routes'
import { at, findSeen, listViews, may, readSeen, type ShelfResult, userViews } from './shelves'
import { putView } from './views'

type Wish = QueryOf<'GET users/me/lists/:listAllId/views/preferred'>

/** The view with which a list begins. It is everybody's and nobody's. */
export const putFirstView = (writing: WriteContext, { id, defaultViewModus }: List): ShelfResult<'VIEW'> =>
  putView(writing, at(listViews, id), {
    uuid: createUUID(),
    type: isListViewType(defaultViewModus) ? defaultViewModus : viewTypes.TABLE,
    isPublic: true,
    userId: null,
  })

function findPreferredId({ database, caller }: ReadContext, listId: number): number | undefined {
  const row = database
    .prepare('SELECT viewId FROM preferredViews WHERE userId = ? AND listId = ?')
    .get(caller.user?.id ?? 0, listId)
  return (row as { viewId: number } | undefined)?.viewId
}

export function prefer({ database, caller: { user } }: ReadContext, { id, listId }: ListView): void {
  if (user)
    database
      .prepare('INSERT OR REPLACE INTO preferredViews (userId, listId, viewId) VALUES (?, ?, ?)')
      .run(user.id, listId, id)
}

/** `missingType`: a view of it is to be made, after the one that was found. */
function choose(from: ReadContext, listId: number, { viewType, similarViewAllId, autoCreatePreferredViewType }: Wish) {
  const views = readSeen(from, at(listViews, listId))
  const preferredId = findPreferredId(from, listId)
  const named = views.filter(({ id, uuid, shortId }) => [String(id), uuid, shortId].includes(String(similarViewAllId)))
  const used = [...named, ...views.filter(({ id }) => id === preferredId)]
  const { defaultViewModus } = getRecord(from.database, 'lists', listId)
  const shared = views.filter(({ isPublic }) => isPublic)
  // Whoever may only fill in a form would see no more than a refusal in any other view.
  const mayRead = permits(findRight(from, listTarget(listId)), 'getListEntries')
  const first = shared.filter(({ type }) => type === (mayRead ? defaultViewModus : viewTypes.FORM))
  const ranked = [...used, ...first, ...shared, ...views]
  const type = viewType === undefined || viewType === '' ? undefined : Number(viewType)
  const ofType = ranked.find(view => view.type === type)
  const isToBeMade =
    !ofType && autoCreatePreferredViewType && isListViewType(type) && may(from, at(listViews, listId), 'create')
  return { view: ofType ?? ranked[0], preferredId, missingType: isToBeMade ? type : undefined }
}

export async function openPreferredListView(call: AnyCall, listId: number, wish: Wish): Promise<ListView> {
  const known = choose(call, listId, wish)
  if (known.view && known.missingType === undefined && (known.view.id === known.preferredId || !call.caller.user))
    return known.view
  return call.write(({ now }) => {
    const writing = { database: call.database, caller: call.caller, now }
    // Once more: another request may have made it meanwhile.
    const { view, missingType: type } = choose(writing, listId, wish)
    const find = (): ShelfResult<'VIEW'> => {
      if (type === undefined)
        return view ? { result: view, changes: [] } : putFirstView(writing, getRecord(call.database, 'lists', listId))
      return putView(writing, at(listViews, listId), {
        uuid: createUUID(),
        type,
        settings: pick(view?.settings ?? {}, ['filter', 'filterId']),
      })
    }
    const found = find()
    prefer(writing, found.result)
    return found
  })
}

export const appTypeOf = ({ headers }: Request): string | undefined => headers.get(requestHeaders.appType) ?? undefined

export async function openPreferredUserView(
  { database, caller, write, request }: AnyCall,
  userId: number,
  type: number,
): Promise<UserView> {
  const place = at(userViews, userId)
  const find = () => findSeen({ database, caller }, place).find(view => view.type === type)
  return (
    find() ??
    write(({ now }) => {
      const present = find()
      return present
        ? { result: present }
        : putView({ database, caller, now }, place, { uuid: createUUID(), type, ownerAppType: appTypeOf(request) })
    })
  )
}
