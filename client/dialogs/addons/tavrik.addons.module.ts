import { module } from '#client/core'
import { makeAddonService } from './addon-service'

export default module('tavrik.addons', { requires: ['tavrik.ui'] }).factory(
  'TavrikAddonService',
  ['Injector'],
  ({ Injector }) => makeAddonService(Injector),
)
