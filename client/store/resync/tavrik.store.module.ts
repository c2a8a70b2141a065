import { module } from '#client/core'
import { makeAutoSynchronizationLogic } from './auto-synchronization'

export default module('tavrik.store', { requires: ['tavgular'] })
  .factory(
    'AutoSynchronizationLogic',
    ['TavrikStore', 'ApplicationEventBus', 'mobileAppIsPaused$', 'PageScope'],
    makeAutoSynchronizationLogic,
  )
  // Also for whoever has no list open.
  .run(['AutoSynchronizationLogic'], () => {})
