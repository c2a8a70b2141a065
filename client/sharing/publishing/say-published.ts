import { text } from '#client/core'
import type { List } from '#contract/lists'
import { findRole } from '#shared/people/roles'

/** Whoever publishes a form opens nothing but that form: strangers add entries and see none. */
export function takesEntriesOnly({ publicAccess }: List): boolean {
  const role = findRole(publicAccess?.roleId)
  return Boolean(role && !role.permissions.includes('getListEntries'))
}

/** What strangers may do with a list. */
export function sayPublished(list: List): string {
  if (!list.isPublic) return text('SHARING.IS_NOT_PUBLISHED')
  return text(takesEntriesOnly(list) ? 'SHARING.TAKES_ENTRIES' : 'SHARING.IS_PUBLISHED')
}
