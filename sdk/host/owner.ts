import type { User } from '#contract/users'
import type { StoreSettings } from '../interfaces'

/** Whose changes wait in the queue: a person on one server. */
export const ownerOf = ({ uuid }: Pick<User, 'uuid'>, { serverUrl }: Pick<StoreSettings, 'serverUrl'>): string =>
  `${uuid}@${serverUrl || location.origin}`
