/** How many mails somebody has the server write: to one address, and altogether. */
import type { User } from '#contract/users'
import { limits, networkOf } from '../limits/limits'
import type { AnyCall } from '../routes'

/** Whoever runs the server may write to as many as they like. */
export function countMail(
  { runtime }: AnyCall,
  { id, isSuperAdmin }: User,
  to: string,
  kind: 'mailFromPerson' | 'mailFromImport' = 'mailFromPerson',
): void {
  if (!isSuperAdmin) limits(runtime).count(kind, `#${id}`)
  limits(runtime).count('mailToAddress', `${to} #${id}`)
}

/** Mails that people ask for who are not signed in. */
export function countMailOfGuest({ runtime, address }: AnyCall, to: string): void {
  limits(runtime).count('mailToAddress', `${to} ${networkOf(address)}`)
}
