/** Addresses of lists, for whoever writes to them from elsewhere. */
import { requests, type } from '#contract/define'

export const listEmailRequests = requests({
  /** Mails them to whoever asks: one for each of the first people to whom an entry can be assigned. */
  'POST users/me/lists/:listAllId/email-address': {
    body: { hash: { type: 'string', customCheck: (hash: string) => /^[\da-v]{1,40}$/.test(hash) } },
    answer: type<void>(),
  },
})

declare module '#contract/define' {
  interface Requests extends ListEmailRequests {}
}
type ListEmailRequests = typeof listEmailRequests
