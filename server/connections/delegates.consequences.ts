import type { ResourceChange } from '../action'
import { defineConsequences } from '../consequences'
import { makeRefusal, opensOtherwise, ownActions } from './delegates'

/** Only here is it known what a batch held. A refusal takes all of it back. */
export default defineConsequences({
  check({ caller, changes, causeOf }) {
    const isOwn = (change: ResourceChange) => ownActions.includes(causeOf(change)?.action) || opensOtherwise(change)
    if (caller.delegate && changes.some(isOwn)) throw makeRefusal()
  },
})
