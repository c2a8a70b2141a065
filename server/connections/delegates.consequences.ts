import { defineConsequences } from '../consequences'
import { makeRefusal, ownActions } from './delegates'

/** Only here is it known what a batch held. A refusal takes all of it back. */
export default defineConsequences({
  check({ caller, changes, causeOf }) {
    if (caller.delegate && changes.some(change => ownActions.includes(causeOf(change)?.action))) throw makeRefusal()
  },
})
