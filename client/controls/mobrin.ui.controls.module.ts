import { module } from '#client/core'
import { userDnd } from '#client/ui'
import { makeDateControlService } from './date/date-control-service'
import { textTemplatesOf } from './text-templates'

export default module('mobrin.ui.controls')
  .factory('DateControlService', ['AuthenticationService'], makeDateControlService)
  .factory('ElementsTextTemplates', ['AuthenticationService'], textTemplatesOf)
  .run(['PageScope'], ({ PageScope }) => void PageScope.own(userDnd(PageScope)(document.body) ?? (() => {})))
