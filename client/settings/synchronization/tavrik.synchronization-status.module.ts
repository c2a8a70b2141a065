import { module } from '#client/core'
import { makeSynchronizationService } from './synchronization-service'

export default module('tavrik.synchronizationStatus').factory(
  'SynchronizationService',
  ['TavrikStore', 'PageScope'],
  makeSynchronizationService,
)
