/*
 * Checks the collected cases against the contract without carrying out any action. The first test
 * finds actions that have no case or whose case is not run. The second compares, role by role,
 * what the rights rules permit with the `allowed` of the cases.
 */
import '#contract/all'
import { expect, test } from 'vitest'
import { type ActionDescription, type ActionName, allActions, findAction } from '#contract/define'
import { type GuardedAction, neededRights, permitsAction } from '#contract/rights'
import type { Cases } from './cases'

const files = import.meta.glob<Cases>('./*.cases.ts', { eager: true, import: 'default' })
/**
 * Only the paths are used; without `eager` the test files are not loaded, so their tests do not
 * run here.
 */
const tests = Object.keys(import.meta.glob('./*.test.ts'))

test('every action of the contract has a case that is run', () => {
  // './comments.cases.ts' counts only if './comments.test.ts' exists beside it.
  const run = Object.entries(files).flatMap(([file, cases]) =>
    tests.includes(file.replace('.cases.', '.test.')) ? Object.keys(cases) : [],
  )
  // Collects the missing names, so that a failure prints them.
  expect(allActions().flatMap(([name]) => (run.includes(name) ? [] : name))).toEqual([])
})

/** Their cases concern somebody else's record, or create something in a second place. */
const askMore: ReadonlySet<ActionName> = new Set<ActionName>([
  'UPDATE_LIST_COMMENT',
  'UPDATE_WORKSPACE_COMMENT',
  'DEPRECATE_LIST_COMMENT',
  'DEPRECATE_WORKSPACE_COMMENT',
  'DEPRECATE_LIST_COMMENT_REACTION',
  'DEPRECATE_WORKSPACE_COMMENT_REACTION',
  'DELETE_WORKSPACE_FILE',
  'MOVE_LIST_ENTRIES_TO_LIST',
  'CLONE_LIST',
])
/** In a list, a workspace and an organization. The owner has made the list as well. */
const rolesOf: Record<string, readonly string[]> = {
  owner: ['listOwner', 'workspaceOwner', 'organizationOwner'],
  admin: ['workspaceAdmin', 'workspaceAdmin', 'organizationAdmin'],
  member: ['workspaceUser', 'workspaceUser', 'organizationUser'],
  commentOnly: ['commentOnlyWorkspaceUser', 'commentOnlyWorkspaceUser', 'readOnlyOrganizationUser'],
  readOnly: ['readOnlyWorkspaceUser', 'readOnlyWorkspaceUser', 'readOnlyOrganizationUser'],
}

// Who gets an action done is tried on the server with each of the cases.
test('the page offers an action to those for whom the server carries it out', () => {
  const cases = Object.assign({}, ...Object.values(files)) as Cases
  const offers = (name: GuardedAction, [list, workspace, organization]: readonly string[]) => {
    const { resource, identifiers } = findAction(name) as ActionDescription
    // For these actions the role in the organization alone decides. For others a right in either
    // the list or the workspace is enough.
    const isInOrganization = 'organizationId' in identifiers || ['ORGANIZATION', 'USER'].includes(resource)
    return isInOrganization
      ? permitsAction(organization, name, { organizationId: 1 })
      : permitsAction(list, name, { listId: 1 }) || permitsAction(workspace, name, { workspaceId: 1 })
  }
  // A guarded action without a case is reported for each role, because `undefined` equals neither
  // true nor false.
  const differing = (Object.keys(neededRights) as GuardedAction[]).flatMap(name =>
    askMore.has(name)
      ? []
      : Object.entries(rolesOf).flatMap(([role, held]) =>
          offers(name, held) === cases[name]?.allowed.includes(role as never) ? [] : `${name} ${role}`,
        ),
  )
  expect(differing).toEqual([])
})
