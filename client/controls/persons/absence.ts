import { text } from '#client/core'
import type { User } from '#contract/users'

/** Why somebody who was invited or imported hears of nothing yet. Nothing for whoever has come. */
export const describeAbsence = ({ registered_at, emailCount }: User): string | undefined =>
  registered_at === null ? text(emailCount ? 'SHARING.IS_INVITED' : 'SHARING.HAS_NO_EMAIL') : undefined
