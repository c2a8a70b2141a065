import { TavrikError } from '#shared/errors/errors'
import { isConfirmed } from '../accounts/sessions'
import type { ResourceChange } from '../action'
import { defineConsequences } from '../consequences'
import { makeRefusal, opensOtherwise, ownActions } from './delegates'

/** Only here is it known what a batch held. A refusal takes all of it back. */
export default defineConsequences({
  check({ database, caller, changes, causeOf }) {
    const isOwn = (change: ResourceChange) => ownActions.includes(causeOf(change)?.action)
    const opens = changes.some(opensOtherwise)
    if (caller.delegate && (opens || changes.some(isOwn))) throw makeRefusal()
    if (caller.user && opens && !isConfirmed(database, caller)) throw new TavrikError('PASSWORD_NEEDED')
  },
})
