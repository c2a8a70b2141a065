/*
 * Checks the permission rules against made-up sources in place of the server. The table runs
 * single questions through checkPermissions, with roles looked up by place. The second test holds
 * back the answers and releases them by hand, to control the order in which they arrive.
 */
import { expect, test } from 'vitest'
import { convertAccessIdentifiers, makePermissionChecks, type PermissionQuestion } from './permissions'

/**
 * A timer fires only after the waiting promise callbacks have run, so the stream has dealt with an
 * answer by then.
 */
const aMoment = () => new Promise(resolve => setTimeout(resolve))
/**
 * List2 is missing on purpose and stands for no access. Workspace1 has a strong role, so that the
 * case with both ids would pass if the workspace counted.
 */
const roles: Record<string, string> = { List1: 'readOnlyListUser', List3: 'gone', Workspace1: 'workspaceAdmin' }

// biome-ignore format: a table
test.each<[string, PermissionQuestion, boolean]>([
  ['all are needed', { listId: 1, permissions: ['getList', 'updateList'] }, false],
  ['with any other operator one is enough', { listId: 1, permissions: ['getList', 'updateList'], operator: 'AND' }, true],
  ['all of none', { listId: 1, permissions: [] }, true],
  ['one of none', { listId: 1, permissions: [], operator: 'or' }, false],
  ['the list decides, not its workspace', { listId: 1, workspaceId: 1, permissions: ['updateList'] }, false],
  ['no access, negated', { listId: 2, permissions: ['getList'], negated: true }, true],
  ['no place, negated', { listId: null, permissions: ['getList'], negated: true }, false],
  ['a place that is not saved yet', { listId: -1, permissions: ['getList'], negated: true }, false],
  ['a role that nobody knows', { listId: 3, permissions: ['getList'] }, false],
])('%s', async (_case, question, isPermitted) => {
  const { checkPermissions } = makePermissionChecks({
    async loadAccess(identifiers) {
      const { resourceType = '', resourceId } = convertAccessIdentifiers(identifiers) ?? {}
      // A missing role rejects, as the real source must; the check takes that as no role, which
      // `negated` turns into a yes.
      return { roleId: roles[resourceType + resourceId] ?? (await Promise.reject(new Error('None'))) }
    },
    onAccessesChanged: () => () => {},
    onListChanged: () => () => {},
  })
  // Success resolves with undefined, and a failure is reduced to its key, so one comparison covers
  // both outcomes.
  expect(await checkPermissions(question).catch(({ key }) => key)).toBe(isPermitted ? undefined : 'MISSING_PERMISSIONS')
})

test('a stream tells only changes, and no late answer opens again what was closed', async () => {
  const answers: ((access: { roleId: string }) => void)[] = []
  const listeners = new Set<() => void>()
  const listen = (callback: () => void) => {
    // The stream hands the same function to both sources. Without a wrapper for each, the set
    // would keep one entry instead of two.
    const own = () => callback()
    listeners.add(own)
    return () => listeners.delete(own)
  }
  const { hasPermissionsStream } = makePermissionChecks({
    loadAccess: () => new Promise(resolve => answers.push(resolve)),
    onAccessesChanged: listen,
    onListChanged: (_, callback) => listen(callback),
  })
  const told: boolean[] = []
  const stop = hasPermissionsStream({ listId: 1, permissions: ['updateList'] }).subscribe(isPermitted =>
    told.push(isPermitted),
  )
  async function answer(index: number, roleId: string) {
    answers[index]?.({ roleId })
    await aMoment()
  }
  // A set keeps the order of insertion, and the stream listens to accesses before the list.
  const [onAccesses, onList] = listeners
  await answer(0, 'listAdmin')
  onList?.()
  await answer(1, 'listOwner')
  // Now questions 2 and 3 are open. The newer is answered first and closes; the late yes to
  // question 2 must be dropped.
  onList?.()
  onAccesses?.()
  await answer(3, 'listUser')
  await answer(2, 'listAdmin')
  expect(told).toEqual([true, false])
  stop()
  expect(listeners.size).toBe(0)
})
