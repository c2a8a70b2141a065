import type { Access } from '#contract/accesses'
import { findRole } from '#shared/people/roles'

export type Restrictions = Pick<Access, 'entryRestrictions' | 'elementRestrictions'>

export const isRestricted = ({ entryRestrictions, elementRestrictions }: Restrictions): boolean =>
  Boolean(entryRestrictions || elementRestrictions)

/** Whoever decides on accesses could lift their own restrictions. */
export function canBeRestricted(roleId: string | undefined): boolean {
  const role = findRole(roleId)
  return role !== undefined && !role.permissions.includes('createListAccesses')
}
