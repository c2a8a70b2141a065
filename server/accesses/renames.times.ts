import { defineTimes } from '../lists/times'
import { findLastRename } from './renames'

export default defineTimes({ person: ({ database }) => ({ people: findLastRename(database) }) })
