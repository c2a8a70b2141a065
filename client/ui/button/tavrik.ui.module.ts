import { findService, module, Scope } from '#client/core'
import { ignoreSecondPresses } from './press'

export default module('tavrik.ui').run(
  ['Injector', 'TavrikGlobalEventService'],
  ({ Injector, TavrikGlobalEventService }) =>
    ignoreSecondPresses(new Scope('presses', findService(Injector, 'PageScope')), TavrikGlobalEventService),
)
