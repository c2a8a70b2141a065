import { defineConsequences } from '../consequences'
import { followEntries, followLists } from './follow'

/** Whichever action moved, copied, archived or deleted something. */
export default defineConsequences({
  record: consequence => [...followEntries(consequence), ...followLists(consequence)],
})
