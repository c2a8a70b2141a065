import { component, peek } from '#client/core'
import { InlineDialog } from '#client/ui'
import type { StaffOrganization } from '#contract/staff'
import { AdminOrganizationDetailsDialog } from './organization-details'
import { AdminOrganizationsDialog } from './organizations-list'

export const OrganizationsPage = component('adminOrganizations', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  return () => <InlineDialog dialog={() => dialogs.createDialog(AdminOrganizationsDialog)} />
})

export const OrganizationPage = component<{ organization: StaffOrganization }>(
  'adminOrganizationDetails',
  ({ organization$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    return () => (
      <InlineDialog
        key={organization$.getValue().id}
        dialog={() => dialogs.createDialog(AdminOrganizationDetailsDialog, { organization: peek(organization$) })}
      />
    )
  },
)
