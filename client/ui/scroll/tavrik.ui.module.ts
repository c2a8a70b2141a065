/*
 * Registers the factory of `PrimaryScrollerService` in `tavrik.ui`, with the two services it
 * takes.
 */
import { module } from '#client/core'
import { makePrimaryScrollerService } from './primary-scroller'

export default module('tavrik.ui').factory(
  'PrimaryScrollerService',
  ['DeviceShell', 'Injector'],
  makePrimaryScrollerService,
)
