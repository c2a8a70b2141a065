import { findRecords } from '../lists/records'
import { log } from '../log'
import { defineService } from '../service'
import { removeUnfinished } from './build-list'

/** Whoever imported them was told that it failed when the server went away. */
export default defineService(runtime => {
  for (const list of findRecords(runtime.database, 'lists', 'isBuilding = 1'))
    removeUnfinished(runtime, list).catch(error => log('An unfinished import could not be removed', error))
})
