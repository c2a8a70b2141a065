import { makeApplicationEventBus } from './events/application-events'
import { makeGlobalEventService } from './events/global-event-service'
import { module } from './module'
import { ObservableValue } from './reactive/observable'
import { type ItemStorage, localItems, sessionItems } from './reactive/storage'

declare module './reactive/scope' {
  interface Services {
    LocalStorageService: ItemStorage
    SessionStorageService: ItemStorage
  }
}

export default module('tavgular')
  .factory('LocalStorageService', [], () => localItems)
  .factory('SessionStorageService', [], () => sessionItems)
  .factory('ApplicationEventBus', [], makeApplicationEventBus)
  .factory('DeviceShell', [], () => undefined)
  .factory('mobileAppIsPaused$', ['DeviceShell'], ({ DeviceShell }) => DeviceShell?.isPaused$ ?? ObservableValue(false).readOnly())
  .factory('TavrikGlobalEventService', ['ApplicationEventBus', 'DeviceShell', 'mobileAppIsPaused$', 'Injector'], makeGlobalEventService)
