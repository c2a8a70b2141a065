import { component, ObservableValue, peek, stateLink } from '#client/core'
import { Avatar, Button, ListRow, ListSection, SearchField } from '#client/ui'
import type { StaffUser } from '#contract/staff'
import { writeEmails } from '../organizations/people'
import { makeNotices, SearchForm } from '../parts'

/** One account, by its id or address. */
export const UserSearchPage = component('adminUserSearch', (_, scope) => {
  const http = scope.service('HttpService')
  const confirming = scope.service('TavrikConfirmService')
  const { dateLocale } = scope.service('FormatService')
  const { brief } = makeNotices(scope)
  const query$ = ObservableValue('')
  const inProgress$ = ObservableValue(false)
  const user$ = ObservableValue<StaffUser | null>(null)

  /** A failure is told in these words, and in full to the console. */
  async function run(work: () => Promise<void>, failure: string): Promise<void> {
    try {
      await work()
    } catch (error) {
      console.error(failure, error)
      brief(failure, 'error')
    }
  }
  async function search(): Promise<void> {
    const query = peek(query$).trim()
    if (!query || peek(inProgress$)) return
    inProgress$.setValue(true)
    const ask = async () => {
      const found = /^\d+$/.test(query)
        ? await http.ask('GET users/:userId', { userId: query })
        : await http.ask('GET users/find-user-by-email', { email: query })
      user$.setValue(found ?? null)
      if (!found) brief('No user found.')
    }
    await run(ask, 'Search failed.')
    inProgress$.setValue(false)
  }
  async function deleteUser({ id: userId, fullname }: StaffUser): Promise<void> {
    await confirming.confirm({
      title: 'Delete User',
      text: `Are you sure you want to delete ${fullname}?`,
      okButtonText: 'Delete',
      okButtonClass: 'tavrik-button--danger',
    })
    const remove = async () => {
      await http.ask('DELETE users/:userId', { userId })
      user$.setValue(null)
      brief('User has been deleted successfully.', 'success')
    }
    await run(remove, 'Deletion failed.')
  }
  async function disableTwoFactorAuthentication({ id: userId, fullname }: StaffUser): Promise<void> {
    await confirming.confirm({
      title: 'Disable 2FA for User',
      text: `Are you sure you want to disable two factor authentication for ${fullname}?`,
      okButtonText: 'Disable',
    })
    const disable = async () => {
      user$.setValue(await http.ask('DELETE users/:userId/twofactor/setup', { userId }))
      brief('2FA has been disabled.', 'success')
    }
    await run(disable, 'Disabling 2FA failed.')
  }

  const drawUser = (user: StaffUser) => {
    const { href, onClick } = stateLink(scope, {
      name: 'admin.organizationDetails',
      params: { organizationId: user.organizationId },
    })
    return (
      <div>
        <ListSection>
          <ListRow
            left={<Avatar name={user.fullname} size="l" isDecoration />}
            title={user.fullname}
            subTitle={writeEmails(user)}
            right={user.isSuperAdmin ? 'Administrator of the platform' : undefined}
          />
          <ListRow title="Id" right={<span class="ui-number">{user.id}</span>} />
          <ListRow title="User name" right={user.username} />
          <ListRow title="Registered" right={dateLocale(user.registered_at) || 'Invited, not here yet'} />
          <ListRow title="Last seen" right={dateLocale(user.last_seen) || '-'} />
          <ListRow
            title="Primary organization"
            right={<span class="ui-number">{user.organizationId}</span>}
            opens="page"
            href={href}
            onPress={onClick}
          />
        </ListSection>
        <ListSection>
          <ListRow
            title="Two factor authentication"
            right={user.isTwoFactorAuthenticationEnabled ? undefined : 'Off'}
            actions={
              user.isTwoFactorAuthenticationEnabled ? (
                <Button onPress={() => disableTwoFactorAuthentication(user)}>Disable</Button>
              ) : undefined
            }
          />
          <ListRow kind="destructive" icon="trash" title="Delete user" onPress={() => deleteUser(user)} />
        </ListSection>
      </div>
    )
  }
  return () => {
    const user = user$.getValue()
    return (
      <section class="tavrik-staff__column ui-scroll">
        <SearchForm onSearch={search} isBusy={inProgress$.getValue()}>
          <SearchField value$={query$} placeholder="Id or email address" autofocus />
        </SearchForm>
        {user && drawUser(user)}
      </section>
    )
  }
})
