import { ObservableValue, peek, text } from '#client/core'
import {
  Avatar,
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Icon,
  type IconName,
  ListRow,
  ListSection,
  NothingFound,
  SearchField,
} from '#client/ui'
import type { StaffOrganization, StaffPerson } from '#contract/staff'
import { makeNotices } from '../parts'
import { findMembers, findOwner, getRoleName, transferUser, writeEmails } from './people'
import { TransferUsersDialog, TransferWorkspacesDialog } from './transfers'

const rowsAtOnce = 100

interface Shared {
  /** One value for all pages, so that each shows what another has changed. */
  organization$: ObservableValue<StaffOrganization>
}

const summarize = ({ users, externalUsers }: StaffOrganization) =>
  `${users.length} Members${externalUsers.length ? ` & ${externalUsers.length} Guests` : ''}`

export const AdminOrganizationDetailsDialog = defineDialog<{ organization: StaffOrganization }>(
  'AdminOrganizationDetailsDialog',
  { isForm: false, useAsMaster: true },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const organization$ = ObservableValue(peek(props.organization$))
    const shared: Shared = { organization$ }
    const beside = { containerKey: $dialog.containerKey }
    const pages = [
      ['General', 'building', () => dialogs.createDialog(AdminOrganizationGeneralDialog, shared, beside)],
      ['Organization Members', 'users', () => dialogs.createDialog(AdminOrganizationUsersDialog, shared, beside)],
    ] as const satisfies readonly (readonly [string, IconName, unknown])[]
    return () => {
      const organization = organization$.getValue()
      const rows = pages.map(([title, icon, opens], index) => (
        <DialogToggle key={title} opens={opens} isInitialDetails={index === 0}>
          {$dialog.isMaster ? (
            <button type="button" class="ui-nav-row">
              <Icon name={icon} />
              <span class="ui-truncate">{title}</span>
            </button>
          ) : (
            <ListRow tag="button" icon={icon} title={title} opens="page" />
          )}
        </DialogToggle>
      ))
      const summary = (
        <div class="tavrik-staff__organization">
          <strong dir="auto">{organization.name}</strong>
          <span class="ui-secondary">{summarize(organization)}</span>
        </div>
      )
      return (
        <>
          <DialogHeader title="Organization Details" />
          {$dialog.isMaster ? (
            <nav class="tavrik-ui-dialog__nav">
              {summary}
              {rows}
            </nav>
          ) : (
            <DialogContent>
              {summary}
              <ListSection>{rows}</ListSection>
            </DialogContent>
          )}
        </>
      )
    }
  },
)

export const AdminOrganizationGeneralDialog = defineDialog<Shared>(
  'AdminOrganizationGeneralDialog',
  { isForm: false, title: 'General' },
  ({ organization$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    async function showAsOrganization(): Promise<void> {
      const { id, name, showAsOrganization: isShown } = peek(organization$)
      if (isShown) return
      await scope.service('TavrikConfirmService').confirm({
        title: 'Show as Organization',
        text: `Are you sure you want to upgrade "${name}" to be shown as an organization? This action cannot be undone!`,
        okButtonText: 'Upgrade',
        okButtonClass: 'tavrik-button--danger',
      })
      organization$.setValue(
        await scope
          .service('AdminOrganizationService')
          .updateOrganization({ organizationId: id, organization: { showAsOrganization: true } }),
      )
    }
    return () => {
      const organization = organization$.getValue()
      const owner = findOwner(organization)
      return (
        <DialogContent>
          <ListSection>
            <ListRow title="Name" right={organization.name} />
            <ListRow title="Id" right={<span class="ui-number">{organization.id}</span>} />
            <ListRow title="Owner" subTitle={owner && writeEmails(owner)} right={owner ? owner.fullname : 'Nobody'} />
            {organization.frozen_at && <ListRow title="Lists" right="In cold storage" />}
          </ListSection>
          <ListSection>
            <ListRow
              title="Show as Organization"
              right={organization.showAsOrganization ? 'Yes' : 'No'}
              isDisabled={organization.showAsOrganization}
              onPress={() => showAsOrganization()}
            />
            <DialogToggle
              opens={() =>
                dialogs.createDialog(
                  TransferWorkspacesDialog,
                  { organization$ },
                  {
                    containerKey: $dialog.containerKey,
                  },
                )
              }
            >
              <ListRow tag="button" icon="folders" title="Transfer workspaces to this organization" opens="page" />
            </DialogToggle>
          </ListSection>
        </DialogContent>
      )
    }
  },
)

export const AdminOrganizationUsersDialog = defineDialog<Shared>(
  'AdminOrganizationUsersDialog',
  { isForm: false, title: 'Organization Members' },
  ({ organization$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const http = scope.service('HttpService')
    const toasts = scope.service('ToastService')
    const { brief } = makeNotices(scope)
    const query$ = ObservableValue('')
    const limit$ = ObservableValue(rowsAtOnce)

    async function transferUsersFromEmailDomain(): Promise<void> {
      const confirming = scope.service('TavrikConfirmService')
      const typed = await confirming.prompt({
        title: 'Email Domain',
        text: 'Enter the email domain for which to add all users to the organization.',
        inputPlaceholder: 'example.com',
        okButtonText: 'Continue',
      })
      const domain = typed.replace(/^@+/, '')
      // An empty one would mean everybody.
      if (!domain.trim()) return void brief('No email domain was entered.', 'error')
      await confirming.confirm({
        title: 'Add Users to Organization',
        text: `Do you want to add all users with a @${domain} email to this organization?`,
        okButtonText: 'Add Users',
      })
      const toast = toasts.create({ title: 'Adding users to organization', showSpinner: true, onClick: false })
      try {
        const { id: organizationId } = peek(organization$)
        organization$.setValue(
          await http.ask(
            'PUT admin/organizations/:organizationId/add-from-email-domain',
            { domain },
            { organizationId },
          ),
        )
        toast.update({ type: 'success', title: 'The users have been added successfully.', showSpinner: false })
        toast.setToastTimeout(1500)
      } catch (error) {
        console.error('The users of a domain could not be added', error)
        toast.update({
          type: 'error',
          title: undefined,
          message: (error as Error).message,
          showSpinner: false,
          showOkayButton: true,
        })
      }
    }
    const drawMember = (user: StaffPerson) => {
      const isPrimary = user.organizationId === organization$.getValue().id
      return (
        <ListRow
          key={user.id}
          left={<Avatar name={user.fullname} size="l" isDecoration />}
          title={user.fullname}
          subTitle={writeEmails(user) || text('IMPORTED')}
          right={getRoleName(user)}
          actions={
            isPrimary ? undefined : (
              <>
                <span class="ui-secondary">{getRoleName(user)}</span>
                <Button size="s" onPress={() => transferUser(scope, organization$, user)}>
                  Make primary
                </Button>
              </>
            )
          }
        />
      )
    }
    return () => {
      const members = findMembers(organization$.getValue(), query$.getValue())
      return (
        <DialogContent>
          <div class="tavrik-staff__search">
            <SearchField value$={query$} placeholder="Name or email address" />
          </div>
          {members.length > 0 && <ListSection>{members.slice(0, limit$.getValue()).map(drawMember)}</ListSection>}
          {members.length > limit$.getValue() && (
            <Button kind="quiet" isWide onPress={() => limit$.setValue(peek(limit$) + rowsAtOnce)}>
              Show more of {members.length}
            </Button>
          )}
          {!members.length && <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />}
          <ListSection>
            <DialogToggle
              opens={() =>
                dialogs.createDialog(
                  TransferUsersDialog,
                  { organization$ },
                  {
                    containerKey: $dialog.containerKey,
                  },
                )
              }
            >
              <ListRow tag="button" icon="user-plus" title="Transfer users to this organization" opens="page" />
            </DialogToggle>
            <ListRow
              icon="at"
              title="Add all users of an email domain"
              onPress={() => transferUsersFromEmailDomain()}
            />
          </ListSection>
        </DialogContent>
      )
    }
  },
)
