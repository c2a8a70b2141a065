import { makeApplicationEventBus } from './events/application-events'
import { makeGlobalEventService } from './events/global-event-service'
import { module } from './module'
import { ObservableValue } from './reactive/observable'
import { localItems, sessionItems } from './reactive/storage'

export default module('tavgular')
  .factory('LocalStorageService', [], () => localItems)
  .factory('SessionStorageService', [], () => sessionItems)
  .factory('ApplicationEventBus', [], makeApplicationEventBus)
  .factory('DeviceShell', [], () => undefined)
  .factory(
    'mobileAppIsPaused$',
    ['DeviceShell'],
    ({ DeviceShell }) => DeviceShell?.isPaused$ ?? ObservableValue(false).readOnly(),
  )
  .factory(
    'TavrikGlobalEventService',
    ['ApplicationEventBus', 'DeviceShell', 'mobileAppIsPaused$', 'Injector'],
    makeGlobalEventService,
  )
