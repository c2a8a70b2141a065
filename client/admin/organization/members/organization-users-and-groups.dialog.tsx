import '../administration.css'
import { sortBy } from 'es-toolkit'
import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  type DialogOptions,
  DialogToggle,
  defineDialog,
  Empty,
  ListRow,
  ListSection,
  Loaded,
  load,
  NothingFound,
  SearchField,
  Tab,
  Tabs,
} from '#client/ui'
import type { Group } from '#contract/groups'
import type { Member, OrganizationResources } from '#contract/organizations'
import { isEmailAddress } from '#shared/text/email-address'
import { type AdministeredOrganization, administer, followOrganization } from '../administer'
import { Rows } from '../more'
import { makePanes } from '../panes'
import { byRoleAndName, everybody, MemberFace, MemberTitle } from '../people'

/** After the last key, in milliseconds. */
const pause = 200

/** Where it needs two lines, the second one begins with the domain. */
function breakAddress(address: string) {
  const domainAt = address.indexOf('@') + 1
  if (!domainAt) return address
  return (
    <>
      {address.slice(0, domainAt)}
      <wbr />
      {address.slice(domainAt)}
    </>
  )
}

/** Who belongs to an organization or works in it, and its groups. */
export const OrganizationUsersAndGroupsDialog = defineDialog<{ organizationId: number }>(
  'OrganizationUsersAndGroupsDialog',
  { isForm: false, size: 'extra-large', title: () => text('ORGANIZATION_TABS.USERS') },
  ({ organizationId$ }, scope, $dialog) => {
    const organizationId = peek(organizationId$)
    const store = scope.service('TavrikStore')
    const organization$ = followOrganization(scope, organizationId)
    const resources$ = ObservableValue<OrganizationResources | null>(null)
    const first = load(scope, () => store.organization({ id: organizationId }).loadResources())
    scope.own(first.state$.stream(state => state.at === 'loaded' && resources$.setValue(state.value)))
    const tab$ = ObservableValue('users')
    const { beside, draw } = makePanes(scope, $dialog)
    return () => {
      const resources = resources$.getValue()
      const given = { organization$, containerKey: $dialog.containerKey, beside }
      return draw(
        <>
          <Tabs label={text('ORGANIZATION_TABS.USERS')} value$={tab$}>
            <Tab of="users" count={resources ? everybody(resources).length : undefined}>
              {text('ORGANIZATION_DETAILS.MEMBERS')}
            </Tab>
            <Tab of="groups" count={resources?.groups.length}>
              {text('GROUPS')}
            </Tab>
          </Tabs>
          <Loaded of={first}>
            {() =>
              tab$.getValue() === 'users' ? (
                <OrganizationUsers {...given} resources$={resources$ as ObservableValue<OrganizationResources>} />
              ) : (
                <OrganizationGroups {...given} resources$={resources$ as ObservableValue<OrganizationResources>} />
              )
            }
          </Loaded>
        </>,
      )
    }
  },
)

type InDialog = AdministeredOrganization & { containerKey: string | undefined; beside: () => DialogOptions }

const OrganizationUsers = component<InDialog>('tavrikOrganizationUsers', (props, scope) => {
  const { organization$, resources$, containerKey$, beside } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const organizations = scope.service('TavrikOrganizationService')
  const { reload } = administer(scope, { organization$, resources$ })
  const query$ = ObservableValue('')
  const wanted$ = scope.DebouncedObservableValue(query$, pause)

  const matches = (user: Member, wanted: string) =>
    [user.fullname, user.username, ...user.emails.map(({ email }) => email)].some(words =>
      words?.toLowerCase().includes(wanted),
    )
  const found$ = scope.ComputedObservableValue(() => {
    const wanted = wanted$.getValue().trim().toLowerCase()
    const all = everybody(resources$.getValue()).filter(user => matches(user, wanted))
    const [byRole, ...others] = byRoleAndName
    return sortBy(all, [byRole, user => (organizations.isUserImported(user) ? 1 : 0), ...others])
  })
  const invites = () => {
    const typed = peek(query$).trim()
    const input = { organization: peek(organization$), emails: typed ? [typed] : [] }
    return dialogs.createDialog('InviteOrganizationUsersDialog', input, { containerKey: peek(containerKey$) })
  }
  /** By Enter. */
  function inviteTyped(event: Event): void {
    event.preventDefault()
    if (isEmailAddress(peek(query$).trim()))
      void invites()
        .open()
        .then(() => reload().catch(console.warn), ignoreCancel)
  }
  const drawMember = (user: Member) => (
    <DialogToggle
      key={user.id}
      opens={() => dialogs.createDialog('OrganizationUserDialog', { user, organization$, resources$ }, beside())}
    >
      <ListRow
        tag="button"
        left={<MemberFace user={user} />}
        title={
          <MemberTitle
            user={user}
            organization={organization$.getValue()}
            isMultiUser={organizations.isMultiUserOrganization(organization$.getValue())}
          />
        }
        subTitle={
          breakAddress(organizations.getEmailAddressForUser(user)) ||
          text(user.registered_at ? 'ADMINISTRATION.OWN_ACCOUNT' : 'IMPORTED')
        }
        right={organizations.getOrganizationRoleForUser(user)}
        opens="page"
      />
    </DialogToggle>
  )
  return () => {
    const name = query$.getValue().trim()
    const found = found$.getValue()
    const [waiting, members] = [true, false].map(isPending =>
      found.filter(user => organizations.isInvitationPendingForUser(user) === isPending),
    ) as [Member[], Member[]]
    return (
      <>
        <form class="tavrik-administration__tools" onSubmit={inviteTyped}>
          <SearchField value$={query$} placeholder={text('ADMINISTRATION.SEARCH_OR_INVITE')} />
          <DialogToggle opens={invites} onResult={() => void reload().catch(console.warn)}>
            <Button kind="primary">
              <span class="ui-truncate">
                {name
                  ? text('ADD_MEMBER_DIALOG.INVITE_MEMBER_WITH_NAME', { name })
                  : text('ADD_MEMBER_DIALOG.INVITE_MEMBER')}
              </span>
            </Button>
          </DialogToggle>
        </form>
        {!found.length && <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />}
        {members.length > 0 && (
          <ListSection>
            <Rows rows={members.map(drawMember)} step={50} />
          </ListSection>
        )}
        {waiting.length > 0 && (
          <ListSection header={text('ADMINISTRATION.INVITED')}>
            <Rows rows={waiting.map(drawMember)} step={50} />
          </ListSection>
        )}
      </>
    )
  }
})

const OrganizationGroups = component<InDialog>('tavrikOrganizationGroups', (props, scope) => {
  const { organization$, resources$, containerKey$, beside } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const { getGroupName, getGroupMembershipSummary } = scope.service('TavrikOrganizationService')
  const { reload } = administer(scope, { organization$, resources$ })
  const query$ = ObservableValue('')
  const wanted$ = scope.DebouncedObservableValue(query$, pause)
  const opens = (id: number) => () => {
    const group$ = scope.ComputedObservableValue(
      () => resources$.getValue().groups.find(group => group.id === id) as Group,
    )
    return dialogs.createDialog('OrganizationGroupDialog', { group$, organization$, resources$ }, beside())
  }
  const creates = () =>
    dialogs.createDialog(
      'CreateOrganizationGroupDialog',
      { organization$, name: peek(query$) },
      { containerKey: peek(containerKey$) },
    )
  return () => {
    const wanted = wanted$.getValue().trim().toLowerCase()
    const groups = resources$.getValue().groups.filter(group => getGroupName(group).toLowerCase().includes(wanted))
    return (
      <>
        <div class="tavrik-administration__tools">
          <SearchField value$={query$} placeholder={text('ADMINISTRATION.SEARCH_GROUPS')} />
          <DialogToggle opens={creates} onResult={() => void reload().catch(console.warn)}>
            <Button kind="primary" icon="plus">
              {text('CREATE_GROUP')}
            </Button>
          </DialogToggle>
        </div>
        {!groups.length &&
          (wanted ? (
            <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />
          ) : (
            <Empty icon="users" title={text('ADMINISTRATION.NO_GROUPS')} text={text('ADMINISTRATION.GROUPS_TEXT')} />
          ))}
        {groups.length > 0 && (
          <ListSection>
            <Rows
              rows={groups.map(group => (
                <DialogToggle key={group.id} opens={opens(group.id)}>
                  <ListRow
                    tag="button"
                    icon={group.isAllUsers ? 'building' : 'users'}
                    title={getGroupName(group)}
                    subTitle={getGroupMembershipSummary(group)}
                    opens="page"
                  />
                </DialogToggle>
              ))}
            />
          </ListSection>
        )}
      </>
    )
  }
})

declare module '#client/ui' {
  interface Dialogs {
    OrganizationUsersAndGroupsDialog: typeof OrganizationUsersAndGroupsDialog
  }
}
