import { carryOut, component, peek, type Scope, stateLink } from '#client/core'
import {
  Button,
  DialogContent,
  defineDialog,
  Empty,
  ListRow,
  ListSection,
  Refused,
  SearchField,
  SkeletonRows,
} from '#client/ui'
import type { StaffOrganization } from '#contract/staff'
import { SearchForm } from '../parts'
import { findOwner, writeEmails } from './people'

const describe = (organization: StaffOrganization) => {
  const owner = findOwner(organization)
  const count = organization.users.length
  const members = `${count} ${count === 1 ? 'member' : 'members'}`
  return [owner && `${owner.fullname} (${writeEmails(owner)})`, members, organization.frozen_at && 'in cold storage']
    .filter(Boolean)
    .join(' · ')
}

/** All organizations of the platform, or those of whoever has an address. */
export const AdminOrganizationsDialog = defineDialog(
  'AdminOrganizationsDialog',
  { isForm: false, title: 'Organizations' },
  (_, scope: Scope) => {
    const { total$, email$, loading$, organizations$, hasAnswer$, search, loadMore } =
      scope.service('AdminOrganizationsState')
    if (!peek(hasAnswer$)) carryOut(search())
    const drawRows = (organizations: readonly StaffOrganization[]) => (
      <ListSection>
        {organizations.map(organization => (
          <OrganizationRow key={organization.id} organization={organization} />
        ))}
      </ListSection>
    )
    return () => {
      const organizations = organizations$.getValue()
      const isLoading = loading$.getValue()
      return (
        <DialogContent class="tavrik-staff__list">
          <SearchForm onSearch={search} isBusy={isLoading}>
            <SearchField value$={email$} placeholder="Email address of a user" />
          </SearchForm>
          {organizations.length > 0 && drawRows(organizations)}
          {!organizations.length && isLoading && <SkeletonRows />}
          {!organizations.length && !isLoading && !hasAnswer$.getValue() && (
            <Refused name="FAILED" onTryAgain={() => carryOut(search())} />
          )}
          {!organizations.length && !isLoading && hasAnswer$.getValue() && (
            <Empty icon="building" title="No organization found" text="Nobody has an email address like this." />
          )}
          {organizations.length > 0 && organizations.length < total$.getValue() && (
            <Button kind="quiet" isWide isBusy={isLoading} onPress={() => loadMore()}>
              Show more of {total$.getValue()}
            </Button>
          )}
        </DialogContent>
      )
    }
  },
)

const OrganizationRow = component<{ organization: StaffOrganization }>('adminOrganizationRow', (props, scope) => () => {
  const organization = props.organization$.getValue()
  const target = { name: 'admin.organizationDetails', params: { organizationId: organization.id } }
  const { href, onClick } = stateLink(scope, target)
  return (
    <ListRow
      icon="building"
      title={organization.name}
      subTitle={describe(organization)}
      right={<span class="ui-number">{organization.id}</span>}
      opens="page"
      href={href}
      onPress={onClick}
    />
  )
})
