/** What the pages of organizations ask and say of people. */
import { sortBy } from 'es-toolkit'
import { type ObservableValue, peek, type Scope, type TextKey, text } from '#client/core'
import type { StaffOrganization, StaffPerson } from '#contract/staff'
import { findRole } from '#shared/people/roles'

export const writeEmails = ({ emails }: Pick<StaffPerson, 'emails'>): string =>
  emails.map(({ email }) => email).join(', ')

export const findOwner = ({ users }: StaffOrganization): StaffPerson | undefined =>
  users.find(({ roleId }) => roleId === 'organizationOwner')

export function getRoleName({ roleId }: StaffPerson): string {
  if (!roleId) return 'Guest'
  const role = findRole(roleId)
  return role ? text(role.translateId as TextKey) : roleId
}

/** Those with the strongest role first, then those whose accounts the organization manages. */
export function findMembers(organization: StaffOrganization, query: string): StaffPerson[] {
  const wanted = query.trim().toLowerCase()
  const all = [...organization.users, ...organization.externalUsers]
  const matches = ({ fullname, username, emails }: StaffPerson) =>
    [fullname, username, ...emails.map(({ email }) => email)].some(words => words.toLowerCase().includes(wanted))
  return sortBy(all.filter(matches), [
    ({ roleId }) => findRole(roleId)?.sortOrder ?? Number.POSITIVE_INFINITY,
    ({ organizationId }) => (organizationId === organization.id ? 0 : 1),
    ({ fullname }) => fullname.toLowerCase(),
    ({ id }) => id,
  ])
}

/** Asks first: this can't be taken back here. Everybody who shows the organization sees it with its new member. */
export async function transferUser(
  scope: Scope,
  organization$: ObservableValue<StaffOrganization>,
  user: StaffPerson,
): Promise<boolean> {
  const { id: organizationId, name } = peek(organization$)
  if (user.organizationId === organizationId) return false
  await scope.service('TavrikConfirmService').confirmDelete({
    title: 'Transfer User?',
    text: `Do you want to transfer the user "${user.fullname}" to the organization "${name}" as a primary member? THIS CAN NOT BE UNDONE!`,
    okButtonText: 'Transfer',
  })
  const changed = await scope
    .service('AdminOrganizationService')
    .transferUserToOrganization({ userId: user.id, organizationId })
  organization$.setValue(changed)
  return true
}
