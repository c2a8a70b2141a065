import './organization-selection.css'

import { text } from '#client/core'
import { showOrganization } from '#client/navigation'
import {
  Avatar,
  Button,
  defineDialog,
  faceOf,
  findDialog,
  ListRow,
  OrganizationTile,
  ScrollPane,
  SwitchRow,
} from '#client/ui'
import type { Organization } from '#contract/organizations'

/** Switches the organization whose workspaces the navigation shows. */
export const OrganizationSelectionDialog = defineDialog(
  'OrganizationSelectionDialog',
  { title: () => text('ORGANIZATION'), showHeader: false, isForm: false, size: 'small' },
  (_, scope, $dialog) => {
    const selection = scope.service('SelectedOrganizationService')
    const organizations = scope.service('TavrikOrganizationService')
    const authentication = scope.service('AuthenticationService')
    /** The screens for administrators come together: this one stands for all of them. */
    const hasAdministration = findDialog(scope, 'OrganizationGroupDialog') !== undefined
    const { selectedOrganization$, selectableOrganizations$, getOrganizationInfos } = selection

    const leaveFor = (open: () => unknown) => () => $dialog.submit().then(open)

    const drawRow = (organization: Organization, more: object = {}) => (
      <ListRow
        key={organization.id}
        left={<OrganizationTile organization={organization} />}
        title={organization.name}
        subTitle={getOrganizationInfos(organization)}
        onPress={() => showOrganization(scope, organization.id, () => $dialog.submit())}
        {...more}
      />
    )

    return () => {
      const user = authentication.currentUser$.getValue()
      const selected = selectedOrganization$.getValue()
      const others = selectableOrganizations$.getValue().filter(({ id }) => id !== selected?.id)
      // Others have no pages there, and would come to their own profile.
      const isManager = selected?.role?.permissions.includes('updateOrganization')
      const settings = selected && isManager && hasAdministration && (
        <Button
          kind="quiet"
          icon="settings"
          label={text('ORGANIZATION_SELECTION.SETTINGS')}
          onPress={leaveFor(() => organizations.openOrganizationSettingsDialog({ organizationId: selected.id }))}
        />
      )
      return (
        <ScrollPane axis="y" class="tavrik-organization-selection">
          {user && (
            <ListRow
              left={<Avatar {...faceOf(user)} size="m" isDecoration />}
              title={user.fullname}
              subTitle={organizations.getEmailAddressForUser(user)}
              opens="page"
              onPress={leaveFor(() => authentication.openProfileDialog())}
            />
          )}
          <h2 class="tavrik-organization-selection__label">{text('ORGANIZATION')}</h2>
          {selected && drawRow(selected, { isSelected: true, actions: settings || undefined })}
          {others.map(organization => drawRow(organization))}
          {selection.isLegacyMode() && others.length > 1 && (
            <SwitchRow
              title={text('ORGANIZATION_SELECTION.SHOW_ALL')}
              value={selection.isAllOrganizationsEnabled()}
              onChange={selection.setShowAllOrganizations}
            />
          )}
        </ScrollPane>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationSelectionDialog: typeof OrganizationSelectionDialog
  }
}
