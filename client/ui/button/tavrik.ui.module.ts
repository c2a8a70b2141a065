import { findService, module, Scope } from '#client/core'
import { ignoreSecondPresses } from './press'

export default module('tavrik.ui').run(
  // The service hears of each press first, and so knows by then whether it is a second one.
  ['Injector', 'TavrikGlobalEventService'],
  ({ Injector }) => ignoreSecondPresses(new Scope('presses', findService(Injector, 'PageScope'))),
)
