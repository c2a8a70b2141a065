import { describe, expect, test } from 'vitest'
import { extractListsThatMatchSourceFilters, isSourceFilterEmpty, type SourceFilter } from './source-filter'

// Workspace 1 holds 2, which holds 3. 4 stands apart in another organization. List 9 is still being built.
const workspaces = [
  { id: 3, parentWorkspaceId: 2, organizationId: 1, lists: [{ id: 30 }] },
  { id: 1, parentWorkspaceId: null, organizationId: 1, lists: [{ id: 10 }, { id: 11 }] },
  { id: 2, parentWorkspaceId: 1, organizationId: 1, lists: [{ id: 20 }, { id: 9, isBuilding: true }] },
  { id: 4, parentWorkspaceId: 99, organizationId: 2, lists: [{ id: 40 }] },
]
const matching = (...sourceFilters: (SourceFilter | null)[]) =>
  extractListsThatMatchSourceFilters({ workspaces, sourceFilters }).map(({ id }) => id)

describe('lists of a source filter', () => {
  test.each<[string, (SourceFilter | null)[], number[]]>([
    ['no filter', [null], [30, 10, 11, 20, 9, 40]],
    ['all lists but none', [{ mode: 'denyList' }], [30, 10, 11, 20, 40]],
    ['nothing allowed', [{ mode: 'allowList', listIds: [], workspaceIds: [] }], []],
    ['a workspace with those below it', [{ mode: 'allowList', workspaceIds: [2] }], [30, 20]],
    ['a workspace left out, and a list elsewhere', [{ mode: 'denyList', workspaceIds: [2], listIds: [10] }], [11, 40]],
    ['a workspace that the user does not see', [{ mode: 'allowList', workspaceIds: [99] }], [40]],
    ['an organization, and a list elsewhere', [{ mode: 'allowList', organizationIds: [2], listIds: [11] }], [11, 40]],
    ['an organization left out', [{ mode: 'denyList', organizationIds: [1] }], [40]],
    [
      'two filters',
      [
        { mode: 'allowList', workspaceIds: [1] },
        { mode: 'denyList', listIds: [20] },
      ],
      [30, 10, 11],
    ],
  ])('%s', (_case, filters, ids) => expect(matching(...filters)).toEqual(ids))

  test('workspaces that contain each other end the path', () => {
    const circle = [1, 2].map(id => ({ id, parentWorkspaceId: 3 - id, lists: [{ id: id * 10 }] }))
    const sourceFilters: SourceFilter[] = [{ mode: 'allowList', workspaceIds: [1] }]
    expect(extractListsThatMatchSourceFilters({ workspaces: circle, sourceFilters })).toHaveLength(2)
  })

  test('only a filter that leaves out nothing is empty', () => {
    expect([null, { mode: 'denyList', listIds: [] } as const].map(isSourceFilterEmpty)).toEqual([true, true])
    expect(
      [{ mode: 'allowList' } as const, { mode: 'denyList', listIds: [1] } as const].map(isSourceFilterEmpty),
    ).toEqual([false, false])
  })
})
