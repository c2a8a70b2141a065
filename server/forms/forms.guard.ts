/** Mails to guests are counted by the network of whoever asks for them: what follows from a write knows only the caller. */
import { networkOf } from '../limits/limits'
import { defineGuard } from '../routes'

declare module '../runtime' {
  interface Caller {
    /** Of a guest. */
    network?: string
  }
}

export default defineGuard(({ caller, address }) => {
  if (!caller.user) caller.network = networkOf(address)
})
