import { text } from '#client/core'
import type { UserWithAccess } from '#contract/accesses'
import type { User } from '#contract/users'
import { hasPermissions } from '#shared/people/roles'

/** Why somebody who was invited or imported hears of nothing yet. Nothing for whoever has come. */
export const describeAbsence = ({ registered_at, emailCount }: User): string | undefined =>
  registered_at === null ? text(emailCount ? 'SHARING.IS_INVITED' : 'SHARING.HAS_NO_EMAIL') : undefined

/** Whoever may only read in a list can't do what they are assigned to there. Nothing for those who have left it. */
export const describeReading = ({ access }: User & Partial<Pick<UserWithAccess, 'access'>>): string | undefined =>
  access && !hasPermissions(access.roleId, ['updateListEntries']) ? text('CONTROLS.PERSONS.ONLY_READS') : undefined
