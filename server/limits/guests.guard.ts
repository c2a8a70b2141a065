/** Whoever does not sign in can't be asked to stop: what one network writes as a guest is limited. Reading is not. */
import { defineGuard } from '../routes'
import { limits, networkOf } from './limits'

/** Whoever comes in has a password or a link, and is counted there where that is wrong: a whole office may come at once. */
const isWayIn = (name: string) => /^\w+ (auth\/|emails\/:emailAllId\/verify$)/.test(name)

export default defineGuard(call => {
  if (call.caller.user || isWayIn(call.name)) return
  const count = () => limits(call.runtime).count('writeAsGuest', networkOf(call.address))
  if (call.name === 'POST actions') count()
  const { act, write } = call
  call.act = ((...asked: Parameters<typeof act>) => {
    count()
    return act(...asked)
  }) as typeof act
  call.write = (change, options) => {
    count()
    return write(change, options)
  }
})
