/**
 * Mails to guests are counted by the network of whoever asks for them, and speak the language of their page, where it is
 * another day than here: what follows from a write knows only the caller.
 */
import { requestHeaders } from '#contract/socket'
import { isTimezone } from '#contract/values'
import { networkOf } from '../limits/limits'
import { defineGuard } from '../routes'

declare module '../runtime' {
  interface Caller {
    /** Of a guest. */
    network?: string
    /** Of a guest, as their page names them. */
    languages?: string
    /** Of a guest's device. */
    timezone?: string
  }
}

export default defineGuard(({ caller, address, request }) => {
  if (caller.user) return
  caller.network = networkOf(address)
  caller.languages = request.headers.get('accept-language') ?? undefined
  const timezone = request.headers.get(requestHeaders.timezone)
  if (timezone && isTimezone(timezone)) caller.timezone = timezone
})
