import { makeApplicationEventBus } from './events/application-events'
import { makeGlobalEventService } from './events/global-event-service'
import { module } from './module'
import { ObservableValue } from './observable'

export default module('tavgular')
  .factory('ApplicationEventBus', [], makeApplicationEventBus)
  .factory('DeviceShell', [], () => undefined)
  .factory('mobileAppIsPaused$', ['DeviceShell'], ({ DeviceShell }) => DeviceShell?.isPaused$ ?? ObservableValue(false).readOnly())
  .factory('TavrikGlobalEventService', ['ApplicationEventBus', 'DeviceShell', 'mobileAppIsPaused$', 'Injector'], makeGlobalEventService)
