import { module } from '#client/core'
import { makeWidgetService } from './framework/widget-service'

export default module('tavrik.widgets', { requires: ['mobrin.utils'] }).factory(
  'WidgetService',
  ['TavrikUrlService', 'BackgroundsService'],
  makeWidgetService,
)
