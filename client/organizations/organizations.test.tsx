import { beforeEach, expect, test, vi } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import { findRole } from '#shared/people/roles'
import { localItems, sessionItems } from '../core/reactive/storage'
import { makeAccessService } from './accesses/access-service'
import { makeSelectedOrganizationService } from './selection/selected-organization-service'

const key = 'tavrik-selected-organization'
const aMoment = () => new Promise(resolve => setTimeout(resolve))
beforeEach(() => [localStorage, sessionStorage].map(storage => storage.removeItem(key)))

/** 5 is the person's own, he is a member of 2 and a guest in 3; of 4 he knows only by a private chat. */
function openSelection(stored: unknown, registered_at = '2031-01-01', folders = [3, 4, 5], recent: string[] = []) {
  if (stored) localStorage.setItem(key, JSON.stringify({ value: stored }))
  const organizations = [2, 3, 4, 5].map(id => [
    id,
    { id, name: `Firm ${id}`, role: id === 2 ? findRole('organizationUser') : undefined },
  ])
  const workspaces = folders.map(id => ({
    id,
    lists: [{ shortId: `list-${id}` }],
    organizationId: id,
    resourceType: id === 4 ? 'privateChat' : 'folder',
  }))
  return makeSelectedOrganizationService({
    Injector: { get: () => ({ recentLists$: ObservableValue([]) }) },
    TavrikOrganizationService: {
      organizationsById$: ObservableValue(Object.fromEntries(organizations)),
      primaryOrganizationId$: ObservableValue(5),
      isLoading$: ObservableValue(false),
    },
    WorkspacesAndListsLiveCache: {
      workspaces$: ObservableValue(workspaces),
      isLoading$: ObservableValue(false),
      failure$: ObservableValue(undefined),
    },
    AuthenticationService: {
      currentUser$: ObservableValue({ registered_at }),
      getUserSettings: () => ({ recentListShortIds: recent }),
    },
    appConfig: { get: (name: string) => name.endsWith('Before') && '2023-03-31' },
    LocalStorageService: localItems,
    SessionStorageService: sessionItems,
  } as never)
}

test.each([
  ['nothing', null, undefined, 'Firm 5', [5]],
  ['a number of an older version', 3, undefined, 'Firm 3', [3]],
  ['one that can not be chosen', { organizationId: 4 }, undefined, 'Firm 5', [5]],
  ['all, by somebody new', { organizationId: 2, showAll: true }, undefined, 'Firm 2', []],
  ['all, by somebody of old', { organizationId: 2, showAll: true }, '2022-01-01', 'Firm 2 (+2)', [3, 4, 5]],
])('stored: %s', (_case, stored, registered, name, workspaceIds) => {
  const selection = openSelection(stored, registered)
  expect(peek(selection.selectableOrganizations$).map(({ id }) => id)).toEqual([5, 2, 3])
  expect([peek(selection.selectedOrganizationDisplayName$), peek(selection.workspaces$).map(({ id }) => id)]).toEqual([
    name,
    workspaceIds,
  ])
})

test.each([
  ['where somebody worked last, on another device', [3, 5], ['gone', 'list-3', 'list-5'], 3],
  ['the only place that holds anything', [3, 4], [], 3],
  ['the own one, if others hold something, too', [3, 5], [], 5],
  ['the one somebody was invited to, while there is nothing', [], [], 2],
])('a device where nobody has chosen shows %s', (_case, folders, recent, id) => {
  expect(peek(openSelection(null, undefined, folders, recent).selectedOrganizationId$)).toBe(id)
})

test('a choice is stored, unless its organization is not known', () => {
  const selection = openSelection(3)
  selection.setSelectedOrganizationId(2)
  selection.setSelectedOrganizationId(9)
  expect(localStorage.getItem(key)).toBe('{"value":{"organizationId":2}}')
})

test('another window changes no choice here, and a new one begins with the latest', () => {
  const selection = openSelection(null)
  selection.setSelectedOrganizationId(2)
  localStorage.setItem(key, '{"value":{"organizationId":3}}')
  dispatchEvent(new StorageEvent('storage', { key, storageArea: localStorage }))
  const loadedAnew = openSelection(null)
  sessionStorage.removeItem(key)
  const chosen = [selection, loadedAnew, openSelection(null)].map(each => peek(each.selectedOrganizationId$))
  expect(chosen).toEqual([2, 2, 3])
})

test('the members of a workspace follow its id and its changes, and nothing late or forbidden is shown', async () => {
  const listeners = new Set<() => void>()
  const subscribe = (callback: () => void) => {
    const own = () => callback()
    listeners.add(own)
    return () => listeners.delete(own)
  }
  const answers: ((users: string[]) => void)[] = []
  const load = vi.fn(() => new Promise(resolve => answers.push(resolve)))
  const hasPermissions = async ({ workspaceId }: { workspaceId: number }) => workspaceId !== 3
  const TavrikStore = {
    workspaceUsers: () => ({ load, subscribe }),
    workspace: () => ({ subscribe }),
    currentUser: () => ({ hasPermissions }),
  }
  const workspaceId$ = ObservableValue<number | undefined>(1)
  const users$ = new Scope('test').setupObservableValue(
    makeAccessService({ TavrikStore } as never).getSetupForWorkspaceUsers({ workspaceId$ }),
  )
  async function after(...steps: (() => void)[]) {
    for (const step of steps) await aMoment().then(step)
    return aMoment().then(() => peek(users$))
  }
  const open = (id?: number) => () => workspaceId$.setValue(id)
  const answer = (index: number, name: string) => () => answers[index]?.([name])

  expect(await after(open(2), answer(1, 'of 2'), answer(0, 'of 1'))).toEqual(['of 2'])
  expect(await after(() => void [...listeners][0]?.(), answer(2, 'of 2, changed'))).toEqual(['of 2, changed'])
  expect(await after(open(3))).toEqual([])
  expect(load.mock.calls).toEqual(Array(3).fill([{ includeParentAccesses: true }]))
  expect([await after(open()), listeners.size]).toEqual([undefined, 0])
})
