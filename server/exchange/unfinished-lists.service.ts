import { findRecords } from '../lists/records'
import { log } from '../log'
import { defineService } from '../service'
import { removeUnfinished } from './build-list'
import { noteFailure } from './failures'

export default defineService(runtime => {
  for (const list of findRecords(runtime.database, 'lists', 'isBuilding = 1')) {
    noteFailure(runtime, list, undefined)
    removeUnfinished(runtime, list).catch(error => log('An unfinished import could not be removed', error))
  }
})
