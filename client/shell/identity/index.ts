export type { AuthenticationService } from './authentication-service'
