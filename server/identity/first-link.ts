import type { Account } from '#contract/accounts'
import { TavrikError } from '#shared/errors/errors'
import { sendAddressLink } from '../accounts/addresses'
import { limits } from '../limits/limits'
import type { AnyCall } from '../routes'

/** Somebody who came in without a mail. The account works before its address is confirmed. */
export function sendFirstLink(call: AnyCall, account: Account): void {
  const address = account.emails.find(({ isVerified }) => !isVerified)
  if (!address) return
  try {
    // Else whoever runs an identity provider could have letters written to everybody.
    limits(call.runtime).count('mailFromPerson', `organization ${account.organizationId}`)
    void sendAddressLink({ ...call, user: account }, address).catch(() => {})
  } catch (error) {
    // They can ask for it among their settings.
    if (TavrikError.from(error).key !== 'API_LIMIT_EXCEEDED') throw error
  }
}
