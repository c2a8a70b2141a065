import { carryOut, component, device, peek, type Scope } from '#client/core'
import { InlineDialog } from '#client/ui'
import type { StateName } from '#contract/define'
import type { StaffOrganization } from '#contract/staff'
import { AdminOrganizationDetailsDialog } from './organization-details'
import { AdminOrganizationsDialog } from './organizations-list'

/** On phones these pages are sheets: whoever closes one would be left before an empty page. */
export function leavesFor(scope: Scope, own: StateName, next: StateName) {
  const { state$, goToState } = scope.service('TavrikUrlService')
  return ({ isOpen }: { isOpen: boolean }) => {
    if (device.isPhone && !isOpen && peek(state$).name === own)
      carryOut(goToState({ name: next, options: { inherit: false } }))
  }
}

export const OrganizationsPage = component('adminOrganizations', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const leaves = leavesFor(scope, 'admin.organizations', 'admin.summary')
  return () => <InlineDialog dialog={() => dialogs.createDialog(AdminOrganizationsDialog)} onToggle={leaves} />
})

export const OrganizationPage = component<{ organization: StaffOrganization }>(
  'adminOrganizationDetails',
  ({ organization$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const leaves = leavesFor(scope, 'admin.organizationDetails', 'admin.organizations')
    return () => (
      <InlineDialog
        key={organization$.getValue().id}
        dialog={() => dialogs.createDialog(AdminOrganizationDetailsDialog, { organization: peek(organization$) })}
        onToggle={leaves}
      />
    )
  },
)
