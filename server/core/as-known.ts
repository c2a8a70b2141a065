import { pick } from 'es-toolkit'
import type { User } from '#contract/users'

/** What everybody may know of a person. */
export const publicKeys = [
  'id',
  'uuid',
  'username',
  'fullname',
  'displayname',
  'initials',
  'imageLink',
  'isImagePreferred',
] as const

/** No more of the person than that, and since when it is so. */
export const asKnown = (user: User): User => pick(user, [...publicKeys, 'updated_at'])
