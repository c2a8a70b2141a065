import { ObservableValue, peek } from '#client/core'
import { Avatar, Button, DialogContent, defineDialog, ListRow, ListSection, SearchField } from '#client/ui'
import type { StaffOrganization, StaffPerson, StaffUser, StaffWorkspace } from '#contract/staff'
import { SearchForm } from '../parts'
import { findOwner, transferUser, writeEmails } from './people'

interface Target {
  /** Into which people and workspaces are moved. */
  organization$: ObservableValue<StaffOrganization>
}

const Search = ({ email$, onSearch }: { email$: ObservableValue<string>; onSearch: () => Promise<unknown> }) => (
  <SearchForm onSearch={onSearch}>
    <SearchField value$={email$} placeholder="Email address of the user" />
  </SearchForm>
)

export const TransferWorkspacesDialog = defineDialog<Target>(
  'AdminTransferWorkspacesDialog',
  { isForm: false, title: 'Transfer workspaces to this organization' },
  ({ organization$ }, scope) => {
    const service = scope.service('AdminOrganizationService')
    const store = scope.service('TavrikStore')
    const http = scope.service('HttpService')
    const confirming = scope.service('TavrikConfirmService')
    const email$ = ObservableValue('')
    const user$ = ObservableValue<StaffUser | null>(null)
    const workspaces$ = ObservableValue<readonly StaffWorkspace[]>([])
    let latest = 0

    async function search(): Promise<void> {
      const own = ++latest
      user$.setValue(null)
      workspaces$.setValue([])
      const email = peek(email$).trim()
      if (!email) return
      const user = await service.getUserByEmail(email)
      if (own === latest) user$.setValue(user)
      await reload(own)
    }
    async function reload(own = latest): Promise<void> {
      const user = peek(user$)
      if (!user) return
      const workspaces = await service.getWorkspacesForUser(user.id)
      if (own === latest) workspaces$.setValue(workspaces)
    }
    async function transferWorkspace({ id, name, organizationId: held }: StaffWorkspace): Promise<void> {
      const { id: organizationId, name: organizationName } = peek(organization$)
      if (held === organizationId) return
      await confirming.confirmDelete({
        title: 'Transfer Workspace?',
        text: `Do you want to transfer the responsibility to pay for the workspace "${name}" to the organization "${organizationName}", without transferring the ownership?`,
        okButtonText: 'Transfer',
      })
      const moved = await service.transferWorkspaceToOrganization({ workspaceId: id, organizationId })
      workspaces$.setValue(peek(workspaces$).map(each => (each.id === moved.id ? moved : each)))
    }
    async function transferOwnership(workspace: StaffWorkspace, newOwner: StaffPerson): Promise<void> {
      const { id: organizationId, name: organizationName } = peek(organization$)
      if (workspace.created_by === newOwner.id) return
      await confirming.confirmDelete({
        title: 'Transfer Ownership?',
        text: `Do you want to transfer the ownership of the workspace "${workspace.name}" to ${newOwner.fullname}? This will also transfer the payment responsibility to the organization ${organizationName}.`,
        okButtonText: 'Transfer',
      })
      const id = workspace.id
      await store.dispatch(store.workspace({ id }).transferOwnership({ userId: newOwner.id }), {
        waitForServerResponse: true,
      })
      if (workspace.organizationId !== organizationId)
        await http.ask('PUT workspaces/:workspaceId/organizations/:organizationId', { workspaceId: id, organizationId })
      await reload()
    }

    return () => {
      const user = user$.getValue()
      const organization = organization$.getValue()
      const owner = findOwner(organization)
      const drawWorkspace = (workspace: StaffWorkspace) => {
        const isHere = workspace.organizationId === organization.id
        const isOwned = owner !== undefined && workspace.created_by === owner.id
        return (
          <ListRow
            key={workspace.id}
            icon="folder"
            title={workspace.name}
            subTitle={[isHere && 'In this organization', isOwned && `Owned by ${owner.fullname}`]
              .filter(Boolean)
              .join(' · ')}
            actions={
              <>
                {!isHere && (
                  <Button size="s" onPress={() => transferWorkspace(workspace)}>
                    Transfer
                  </Button>
                )}
                {owner && !isOwned && (
                  <Button size="s" onPress={() => transferOwnership(workspace, owner)}>
                    Transfer ownership
                  </Button>
                )}
              </>
            }
          />
        )
      }
      return (
        <DialogContent>
          <Search email$={email$} onSearch={search} />
          {user && (
            <ListSection header={`${user.fullname} (${writeEmails(user)})`}>
              {workspaces$.getValue().map(drawWorkspace)}
              {!workspaces$.getValue().length && <ListRow title="No workspaces" />}
            </ListSection>
          )}
        </DialogContent>
      )
    }
  },
)

export const TransferUsersDialog = defineDialog<Target>(
  'AdminTransferUsersDialog',
  { isForm: false, title: 'Transfer users to this organization' },
  ({ organization$ }, scope) => {
    const service = scope.service('AdminOrganizationService')
    const email$ = ObservableValue('')
    const users$ = ObservableValue<readonly StaffUser[]>([])
    let latest = 0

    async function search(): Promise<void> {
      const email = peek(email$).trim()
      if (!email) return
      const own = ++latest
      const found = await service.getUserByEmail(email).then(
        user => [user],
        () => [],
      )
      if (own === latest) users$.setValue(found)
    }
    const transfer = async (user: StaffUser) => {
      if (await transferUser(scope, organization$, user)) await search()
    }
    return () => (
      <DialogContent>
        <Search email$={email$} onSearch={search} />
        {users$.getValue().length > 0 && (
          <ListSection>
            {users$.getValue().map(user => {
              const isHere = user.organizationId === organization$.getValue().id
              return (
                <ListRow
                  key={user.id}
                  left={<Avatar name={user.fullname} size="l" isDecoration />}
                  title={user.fullname}
                  subTitle={writeEmails(user)}
                  right={isHere ? 'Primary member' : undefined}
                  actions={
                    isHere ? undefined : (
                      <Button size="s" onPress={() => transfer(user)}>
                        Transfer
                      </Button>
                    )
                  }
                />
              )
            })}
          </ListSection>
        )}
      </DialogContent>
    )
  },
)
