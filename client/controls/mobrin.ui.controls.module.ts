import { module } from '#client/core'
import { makeDateControlService } from './date/date-control-service'
import { textTemplatesOf } from './text-templates'

export default module('mobrin.ui.controls')
  .factory('DateControlService', ['AuthenticationService'], makeDateControlService)
  .factory('ElementsTextTemplates', ['AuthenticationService'], textTemplatesOf)
