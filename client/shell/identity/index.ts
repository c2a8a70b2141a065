export { isPublicHost } from '../sign-in'
export type { AuthenticationService } from './authentication-service'
export type { UserAccessService } from './user-access'

/** Few people need them. */
export const loadUnlockedPlaces = () => import('./unlocked-places')
