/** The roles that administrators give in an organization, and the two that nobody stores. */
import { type TextKey, text } from '#client/core'
import { type Dialog, type DialogOptions, selectDialog } from '#client/ui'
import type { Organization } from '#contract/organizations'
import { getRolesOf } from '#shared/people/roles'

export interface RoleChoice {
  id: string
  translateId: TextKey
  descriptionTranslateId: TextKey
}
/** A member who has no access to the organization itself. */
export const noRole: RoleChoice = {
  id: 'no-user-organization-role',
  translateId: 'NO_ORGANIZATION_ROLE',
  descriptionTranslateId: 'ROLE_DESCRIPTIONS.NO_USER_ORGANIZATION_ROLE',
}
/** Somebody who only works in some of its places. */
export const guestRole: RoleChoice = {
  id: 'organization-guest-role',
  translateId: 'ORGANIZATION_GUEST',
  descriptionTranslateId: 'ROLE_DESCRIPTIONS.ORGANIZATION_GUEST_ROLE',
}
export const ownerRoleId = 'organizationOwner'
export const storedRoles: readonly RoleChoice[] = getRolesOf('organization').filter(({ id }) => id !== ownerRoleId)

interface RoleContext {
  organization: Organization
  isMultiUser: boolean
  user?: { organizationId?: number }
}
export const offerRoles = ({ organization, isMultiUser, user }: RoleContext): RoleChoice[] => [
  ...(isMultiUser ? [noRole] : []),
  ...storedRoles,
  ...(user && user.organizationId !== organization.id ? [guestRole] : []),
]

export const selectRole = (
  dialogs: Parameters<typeof selectDialog>[0],
  options: readonly RoleChoice[],
  initialOption: RoleChoice | undefined,
  how?: DialogOptions,
): Dialog<RoleChoice> =>
  selectDialog<RoleChoice>(
    dialogs,
    {
      options,
      key: 'id',
      initialOption,
      showSearch: false,
      submitOnSelect: true,
      titleTranslateId: 'ROLES_TITLE',
      getTitleForOption: ({ translateId }) => text(translateId),
      getSubTitleForOption: ({ descriptionTranslateId }) => text(descriptionTranslateId),
    },
    how,
  )
