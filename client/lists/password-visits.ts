/** Guests who know the password of a list whose form is open to everybody. */
import { loadUnlockedPlaces, type StateContext } from '#client/shell'
import type { List } from '#contract/lists'
import { findRole } from '#shared/people/roles'

/** The form of a list can be open to all, and its entries to those who know a password: guests come back for these. */
export async function findLockedEntries({ service, params, transition }: StateContext, { publicAccess }: List) {
  const address = service('TavrikRouter').stateService.href(transition.to(), params)
  const way = (await loadUnlockedPlaces()).findWayTo(service('LocalStorageService'), address)
  if (!way) return undefined
  return findRole(publicAccess?.roleId)?.permissions.includes('getListEntries') ? undefined : way
}

/**
 * A link with a password can show less of its list than the form asks for, and the form is open to everybody: it is filled in
 * as by any guest. The list then asks for its password again. Forms of other lists are as they are for all.
 */
export async function leavePassword({ service }: StateContext, { id, publicAccess }: List): Promise<void> {
  const authentication = service('AuthenticationService')
  const isOpenToAll = findRole(publicAccess?.roleId)?.permissions.includes('createListEntries')
  if (!isOpenToAll || (await authentication.requestCurrentUser())) return
  const unlocked = await service('HttpService')
    .ask('GET users/me/workspacesWithLists')
    .catch(() => [])
  if (unlocked.some(({ lists }) => lists?.some(list => list.id === id)))
    await authentication.signOut({ staysHere: true })
}
