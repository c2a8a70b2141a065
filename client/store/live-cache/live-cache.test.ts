import { expect, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { makeAppRules } from '../../core/app-rules'
import { makeApplicationEventBus } from '../../core/events/application-events'
import { fakeConnection } from '../../core/loading/testing'
import { makeLiveCache } from './live-cache'

const aList = (id: number, workspaceId: number, values: Partial<List> = {}): List => ({
  id,
  uuid: `l${id}`,
  name: `List ${id}`,
  workspaceId,
  resourceType: 'database',
  visibility: 0,
  sortOrder: id,
  ...values,
})
const aFolder = (id: number, values: Partial<Workspace> = {}): Workspace => ({
  id,
  uuid: `w${id}`,
  name: `Folder ${id}`,
  resourceType: 'folder',
  parentWorkspaceId: null,
  visibility: 0,
  lists: [],
  ...values,
})
const ids = (records: readonly { id?: number }[] = []) => records.map(({ id }) => id)
const aMoment = () => new Promise(resolve => setTimeout(resolve))

interface Start {
  userId?: number | undefined
  /** Nothing can be asked. */
  failure?: TavrikError
}
function open(workspaces: Workspace[], roles: Record<number, string> = {}, { userId, failure }: Start = { userId: 1 }) {
  const userId$ = ObservableValue(userId)
  const settings$ = ObservableValue<{ sortedWorkspaceIds?: number[] }>({})
  const bus = makeApplicationEventBus()
  const { connected, checkConnection } = fakeConnection()
  const answers = {
    failure,
    workspaces: async () => workspaces,
    list: vi.fn(async (id: number) => aList(id, 99)),
  }
  const unlessLost = async <T>(answer: T) => {
    if (answers.failure) throw answers.failure
    return answer
  }
  const accesses = Object.entries(roles).map(([id, roleId]) => ({
    resourceType: 'Workspace',
    resourceId: Number(id),
    roleId,
  }))
  const cache = makeLiveCache({
    ApplicationEventBus: bus,
    AppRules: makeAppRules({ globals: { appType: 'base' } } as never),
    TavrikStore: {
      getWorkspacesWithListsForMe: () => (answers.failure ? unlessLost([]) : answers.workspaces()),
      accesses: () => ({ load: async () => accesses, subscribe: () => {} }),
      ...connected,
    },
    AuthenticationService: {
      checkAuthenticated: () => unlessLost(true),
      isAuthenticated: () => userId$.getValue() !== undefined,
      getCurrentUserId: () => userId$.getValue(),
      getUserSettings: () => settings$.getValue(),
      updateUserSettings: (settings: object) => settings$.setValue(settings),
    },
    ListModelService: { getList: answers.list },
  } as never)
  /** The next answer of the store comes when the returned function is called. */
  function holdAnswer(): (answer: Workspace[]) => void {
    let give = (_: Workspace[]) => {}
    answers.workspaces = () => new Promise(resolve => (give = resolve))
    return answer => give(answer)
  }
  return { cache, emit: bus.emit, userId$, settings$, answers, holdAnswer, checkConnection }
}

test('workspaces stand in the order of the person, then by kind, name and age', async () => {
  const named = [
    aFolder(5, { name: 'Gamma' }),
    aFolder(7, { name: 'alpha' }),
    aFolder(3, { name: 'Alpha' }),
    aFolder(6, { name: 'beta' }),
  ]
  const { cache, settings$ } = open([...named, aFolder(9, { name: 'zeta', resourceType: 'viewContainer' })])
  expect(ids(await cache.getWorkspacesWithLists())).toEqual([9, 3, 7, 6, 5])
  settings$.setValue({ sortedWorkspaceIds: [3, 5, 4] })
  await cache.reorderTopLevelWorkspaces([5])
  expect(settings$.getValue().sortedWorkspaceIds).toEqual([5, 3])
  expect(ids(cache.workspaces$.getValue())).toEqual([5, 3, 9, 7, 6])
})

test('lists follow what is told of them, and the same told twice disturbs nobody', async () => {
  const { cache, emit } = open([
    aFolder(1, { lists: [aList(10, 1), aList(11, 1)] }),
    aFolder(2, { lists: [aList(20, 2)] }),
  ])
  await cache.whenLoaded()
  const heard = vi.fn()
  cache.onChange(heard)
  const held = () => cache.workspaces$.getValue().map(({ lists }) => ids(lists))

  emit('tavrik-workspace-changed', aFolder(1, { lists: undefined }))
  emit('tavrik-list-changed', { list: aList(11, 1), user: undefined })
  expect(heard).not.toHaveBeenCalled()
  emit('tavrik-list-changed', { list: aList(11, 2, { sortOrder: 20 }), user: undefined })
  expect(held()).toEqual([[10], [11, 20]])
  emit('tavrik-list-removed', { list: aList(20, 2), user: undefined })
  emit('tavrik-workspace-removed', aFolder(1))
  expect(held()).toEqual([[11]])
})

test('a load loses nothing that is told meanwhile, and its answer is not shown after a sign-out', async () => {
  const { cache, emit, userId$, holdAnswer } = open([aFolder(1)])
  await cache.whenLoaded()
  let give = holdAnswer()
  emit('tavrik-workspaces-with-lists-changed', undefined)
  emit('tavrik-workspace-added', aFolder(3))
  expect(ids(cache.workspaces$.getValue())).toEqual([1, 3])
  give([aFolder(1), aFolder(2)])
  expect(ids(await cache.getWorkspacesWithLists())).toEqual([1, 2, 3])

  give = holdAnswer()
  void cache.reload()
  userId$.setValue(undefined)
  await aMoment()
  give([aFolder(1)])
  await aMoment()
  expect([cache.allWorkspaces$.getValue(), cache.isLoading$.getValue()]).toEqual([[], false])
})

test.each([
  ['who is here', undefined],
  ['what they have', 1],
])('while nobody can say %s nothing says that there are no folders', async (_case, userId) => {
  const failure = new TavrikError('NOT_AVAILABLE_OFFLINE')
  const { cache, userId$, answers, checkConnection } = open([aFolder(1)], {}, { userId, failure })
  expect(cache.isLoading$.getValue()).toBe(true)
  await cache.whenLoaded()
  expect(cache.failure$.getValue()).toBe(failure)
  delete answers.failure
  checkConnection()
  userId$.setValue(1)
  await cache.whenLoaded()
  expect([cache.failure$.getValue(), ids(cache.workspaces$.getValue())]).toEqual([undefined, [1]])
})

test.each([
  [{ 1: 'workspaceAdmin' }, [1, 2]],
  [{ 1: 'workspaceAdmin', 2: 'workspaceUser' }, [1]],
  [{ 4: 'workspaceAdmin' }, [3, 4]],
  [{}, []],
])('with the roles %o lists can be made in %o', async (roles, expected) => {
  const circle = [aFolder(3, { parentWorkspaceId: 4 }), aFolder(4, { parentWorkspaceId: 3 })]
  const { cache } = open([aFolder(1), aFolder(2, { parentWorkspaceId: 1 }), ...circle], roles)
  await cache.whenLoaded()
  expect(ids(cache.getWorkspacesInWhichWeCanCreateLists())).toEqual(expected)
  expect(ids(cache.getWorkspaceAndDescendents({ workspaceId: 3 }))).toEqual([3, 4])
})

test('folders are nested, and a list is named by its path', async () => {
  const inner = [
    aFolder(2, { parentWorkspaceId: 1, sortOrder: 2, lists: [aList(20, 2)] }),
    aFolder(3, { parentWorkspaceId: 1, sortOrder: 1 }),
  ]
  const { cache } = open([aFolder(1), ...inner, aFolder(4, { parentWorkspaceId: 77 })])
  const tree = cache.buildNestedWorkspaces(await cache.getWorkspacesWithLists())
  expect(tree.map(({ id, workspaces }) => [id, ...ids(workspaces)])).toEqual([[1, 3, 2], [4]])
  expect([20, 21].map(listId => cache.stringifyResourcePathForList({ listId }))).toEqual([
    'Folder 1 / Folder 2 / List 20',
    '',
  ])
})

test('the server is asked for what is not held, and only what is public is kept', async () => {
  const { cache, answers } = open([aFolder(1)])
  await expect(cache.getList({})).rejects.toMatchObject({ key: 'NOT_FOUND' })
  await expect(cache.getWorkspace({})).rejects.toMatchObject({ key: 'NOT_FOUND' })
  expect(await cache.getList({ id: 42 }, { loadIfNotInCache: false })).toBeUndefined()
  await cache.getList({ id: 42 })
  for (const name of ['Old', 'New']) {
    answers.list.mockResolvedValueOnce(aList(43, 99, { isPublic: true, name }))
    await cache.getList({ id: 43 }, { forceReload: true })
  }
  expect((await cache.getList({ uuid: 'l43' })).name).toBe('New')
  expect(ids(await cache.getLists({ includePublicLists: true }))).toEqual([43])
  expect(answers.list).toHaveBeenCalledTimes(3)
})
