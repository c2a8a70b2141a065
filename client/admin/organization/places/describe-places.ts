import { countBy, groupBy, keyBy } from 'es-toolkit'
import { type Observable, type Scope, text } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import type { OrganizationResources } from '#contract/organizations'
import { findOpenFolders, onePerMember } from './open-folders'

/** What tells places of the same name apart: whose they are, where they lie, what is in them and who has access. */
export function makePlaceDescriptions(scope: Scope, resources$: Observable<OrganizationResources>) {
  const { getResourceAccessSummary } = scope.service('TavrikOrganizationService')
  // An organization can have thousands of each.
  const found$ = scope.ComputedObservableValue(() => {
    const { users, workspaces, lists, accesses } = resources$.getValue()
    return {
      usersById: keyBy(users, ({ id }) => id),
      workspacesById: keyBy(workspaces, ({ id }) => id),
      childCounts: countBy(workspaces, ({ parentWorkspaceId }) => parentWorkspaceId ?? 0),
      listCounts: countBy(lists, ({ workspaceId }) => workspaceId),
      accesses: groupBy(
        accesses,
        ({ accessType, listId, workspaceId }): string =>
          `${accessType} ${accessType === 'List' ? listId : workspaceId}`,
      ),
    }
  })
  function summarize(kind: 'List' | 'Workspace', place: Workspace | List): string {
    const { accesses, workspacesById } = found$.getValue()
    const around = findOpenFolders(place, workspacesById).flatMap(({ id }) => accesses[`Workspace ${id}`] ?? [])
    return getResourceAccessSummary(onePerMember([...(accesses[`${kind} ${place.id}`] ?? []), ...around]))
  }
  return {
    describeWorkspace(workspace: Workspace): string {
      const { id, created_by } = workspace
      const { usersById, childCounts, listCounts } = found$.getValue()
      const children = childCounts[id]
      const lists = listCounts[id]
      return [
        usersById[created_by as number]?.fullname,
        children && text('WORKSPACE_COUNT', { count: children, workspaceType: 'folder' }),
        lists && text('LIST_COUNT', { count: lists, listType: 'other' }),
        summarize('Workspace', workspace),
      ]
        .filter(Boolean)
        .join(' · ')
    },
    nameWorkspaceOf: ({ workspaceId }: List): string | undefined => found$.getValue().workspacesById[workspaceId]?.name,
    describeList: (list: List): string => summarize('List', list),
  }
}
