import { module } from '../module'
import { makeUrlService } from './url-service'

export default module('tavgular').factory(
  'TavrikUrlService',
  ['TavrikRouter', 'globals', 'DesktopShell', 'Injector'],
  makeUrlService,
)
