/*
 * Checks the access service alone, with small fakes for the store, the sign-in and the caches. The
 * fake accesses hand out `held` and keep the follower that the service passes in, so the test can
 * swap the list and announce it.
 */
import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import type { OwnAccess } from '#contract/accesses'
import { makeUserAccessService } from './user-access'

test('what changes every entry of a list is offered to nobody who sees only some', async () => {
  const own: OwnAccess = {
    userId: 1,
    updated_at: '2031-01-01',
    resourceType: 'List',
    resourceId: 11,
    roleId: 'listUser',
  }
  let held = [own]
  let reload = () => {}
  const accesses = () => ({
    load: async () => held,
    subscribe(follow: () => void) {
      reload = follow
    },
  })
  const { can } = makeUserAccessService({
    TavrikStore: { accesses, isOnline$: ObservableValue(true), onConnectionChanged: () => () => {} },
    AuthenticationService: { isAuthenticated: () => true, isAuthenticated$: ObservableValue(true) },
    WorkspacesAndListsLiveCache: { allListsById$: ObservableValue({}), allWorkspacesById$: ObservableValue({}) },
  } as never)
  const mayKeepOrder = () => can('SAVE_VOLATILE_LIST_SORT_ORDER', { listId: 11 })
  await expect.poll(mayKeepOrder).toBe(true)
  // The filter may be empty: that the restriction is there is what counts, not what it says.
  held = [{ ...own, entryRestrictions: { filter: {} } }]
  reload()
  await expect.poll(mayKeepOrder).toBe(false)
  // The role is still `listUser`, so changing an entry stays allowed.
  expect(can('UPDATE_LIST_ENTRY', { listId: 11 })).toBe(true)
})
