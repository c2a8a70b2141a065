import { peek, type Scope, tavrikIsOnMobilePhone } from '#client/core'

/** That of what is open, where it belongs to one. */
function findOrganizationOfPage(scope: Scope): number | null | undefined {
  const { workspace$, list$, view$ } = scope.service('NavigationBarParameterService')
  const workspaceId = peek(list$)?.workspaceId ?? (peek(view$) as { workspaceId?: number } | null)?.workspaceId
  return (
    peek(workspace$) ?? peek(scope.service('WorkspacesAndListsLiveCache').allWorkspacesById$)[workspaceId ?? Number.NaN]
  )?.organizationId
}

/**
 * Changes the organization that the navigation shows. What is open there and belongs to another one gives way to home:
 * beside the new one's folders it would be taken for one of them, and new lists would go there.
 */
export function showOrganization(scope: Scope, id: number, close?: () => unknown): void {
  const selection = scope.service('SelectedOrganizationService')
  const isOther = id !== peek(selection.selectedOrganization$)?.id
  const isPageElsewhere = isOther && !tavrikIsOnMobilePhone && (findOrganizationOfPage(scope) ?? id) !== id
  const urls = scope.service('TavrikUrlService')
  if (isOther) selection.setSelectedOrganizationId(id)
  void close?.()
  if (isPageElsewhere) void urls.goToState({ name: 'index' })
}
