import { component, type Observable } from '#client/core'

/** Names the organization of a workspace, for those who know more than one. */
export const WorkspaceOrganization = component<{ workspaceId$: Observable<number | null | undefined> }>(
  'tavrikWorkspaceOrganization',
  ({ workspaceId$ }, scope) => {
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { organizationsById$ } = scope.service('TavrikOrganizationService')
    const organizationId$ = scope.ComputedObservableValue(
      () => allWorkspacesById$.getValue()[workspaceId$.getValue() ?? Number.NaN]?.organizationId,
    )
    return () => {
      const organizations = organizationsById$.getValue()
      const organization = organizations[organizationId$.getValue() ?? Number.NaN]
      if (!organization || Object.keys(organizations).length < 2) return null
      return (
        <span class="tavrik-workspace-organization ui-muted ui-truncate" dir="auto">
          {organization.name}
        </span>
      )
    }
  },
)
