import { module } from '#client/core'
import { makeAutoSynchronizationLogic } from './auto-synchronization'

export default module('tavrik.store', { requires: ['tavgular'] }).factory(
  'AutoSynchronizationLogic',
  ['TavrikStore', 'ApplicationEventBus', 'mobileAppIsPaused$'],
  makeAutoSynchronizationLogic,
)
