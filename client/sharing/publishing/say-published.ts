import { text } from '#client/core'
import type { List } from '#contract/lists'
import { findRole } from '#shared/people/roles'

/** What strangers may do with a list. Whoever publishes a form opens nothing but that form. */
export function sayPublished({ isPublic, publicAccess }: List): string {
  if (!isPublic) return text('SHARING.IS_NOT_PUBLISHED')
  const role = findRole(publicAccess?.roleId)
  return text(role && !role.permissions.includes('getListEntries') ? 'SHARING.TAKES_ENTRIES' : 'SHARING.IS_PUBLISHED')
}
