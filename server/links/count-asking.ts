import { limits, networkOf } from '../limits/limits'
import type { AnyCall } from '../routes'

/**
 * What costs this server work, or others a request, is allowed as often as a guest may write. Each kind is counted by
 * itself.
 */
export function countAsking({ runtime, caller, address }: AnyCall, kind: string): void {
  limits(runtime).count('writeAsGuest', `${kind} ${caller.user ? `#${caller.user.id}` : networkOf(address)}`)
}
