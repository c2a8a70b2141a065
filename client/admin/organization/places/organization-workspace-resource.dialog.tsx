import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import { type AdministeredOrganization, administer } from '../administer'
import { PlacePage } from './place-page'

export const OrganizationWorkspaceResourceDialog = defineDialog<AdministeredOrganization & { workspaceId: number }>(
  'OrganizationWorkspaceResourceDialog',
  { isForm: false, size: 'large' },
  ({ workspaceId$, organization$, resources$ }, scope, $dialog) => {
    const id = peek(workspaceId$)
    const store = scope.service('TavrikStore')
    const { dispatch } = administer(scope, { organization$, resources$ })
    const workspace = store.workspace({ id })
    const place$ = scope.ComputedObservableValue(() => resources$.getValue().workspaces.find(each => each.id === id))
    const accesses$ = scope.ComputedObservableValue(() =>
      resources$.getValue().accesses.filter(each => each.accessType === 'Workspace' && each.workspaceId === id),
    )
    return () => {
      const { workspaces, lists } = resources$.getValue()
      return (
        <PlacePage
          {...{ place$, accesses$ }}
          given={{ organization$, resources$ }}
          ownerRoleId="workspaceOwner"
          removeAccess={uuid => dispatch(store.workspaceAccesses({ workspaceId: id }).delete({ uuid }))}
          transfer={userId => dispatch(workspace.transferOwnership({ userId }))}
          archive={() => dispatch(workspace.deprecate())}
          inside={{
            workspaces: workspaces.filter(each => each.parentWorkspaceId === id),
            lists: lists.filter(each => each.workspaceId === id),
          }}
          containerKey={$dialog.containerKey}
          leave={() => void $dialog.cancel()}
        />
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationWorkspaceResourceDialog: typeof OrganizationWorkspaceResourceDialog
  }
}
