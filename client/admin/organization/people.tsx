import { text } from '#client/core'
import { Avatar, Chip, faceOf } from '#client/ui'
import type { Member, Organization, OrganizationResources } from '#contract/organizations'
import { findRole } from '#shared/people/roles'
import { validateFullname } from '#shared/text/names'

export const everybody = ({ users, externalUsers }: OrganizationResources): Member[] => [...users, ...externalUsers]

/** By what a member is found besides the full name. */
export const namesOf = ({ username, emails }: Member): string =>
  [username, ...emails.map(({ email }) => email)].join(' ')

/** Also while nobody has typed: what is missing is said when the form is sent. */
export function nameError(fullname: string): string | undefined {
  const problem = validateFullname(fullname.trim())
  return problem ? text(fullname.trim() ? problem : 'ERROR_MESSAGES.NAME_CANNOT_BE_EMPTY') : undefined
}

export const MemberFace = ({ user }: { user: Member }) => <Avatar {...faceOf(user)} size="l" isDecoration />

/** What tells accounts apart that the organization brought along. */
export const MemberTitle = ({ user, organization, isMultiUser }: TitleProps) => (
  <>
    {user.fullname} {isMultiUser && user.provisioned && <Chip>{text('PROVISIONED')}</Chip>}{' '}
    {isMultiUser && user.organizationId === organization.id && <Chip>{text('MANAGED')}</Chip>}{' '}
    {user.isDeactivated && <Chip>{text('ADMINISTRATION.DEACTIVATED')}</Chip>}
  </>
)
interface TitleProps {
  user: Member
  organization: Organization
  isMultiUser: boolean
}

/** Those with the strongest role first, then by name. */
export const byRoleAndName = [
  ({ roleId }: Pick<Member, 'roleId'>) => {
    const role = findRole(roleId)
    return role?.scope === 'organization' ? role.sortOrder : Number.POSITIVE_INFINITY
  },
  ({ fullname = '' }: Partial<Member>) => fullname.toLowerCase(),
  ({ id = 0 }: Partial<Member>) => id,
] as const
