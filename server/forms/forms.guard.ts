/**
 * Mails to guests are counted by the network of whoever asks for them, and speak the language of their page: what
 * follows from a write knows only the caller.
 */
import { getLanguageForTag } from '#shared/formats/languages'
import { networkOf } from '../limits/limits'
import { defineGuard } from '../routes'

declare module '../runtime' {
  interface Caller {
    /** Of a guest. */
    network?: string
    /** Of a guest, where their page names one. */
    language?: string
  }
}

export default defineGuard(({ caller, address, request }) => {
  if (caller.user) return
  caller.network = networkOf(address)
  const language = request.headers.get('accept-language')
  if (language) caller.language = getLanguageForTag(language)
})
