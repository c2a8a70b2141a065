import { answerGrantWindow } from '../../connections/grant-window'
import { defineHttp } from '../../routes'
import { importServices, requireService } from './settings'

/** Windows beside the page, in which users let it read their tasks elsewhere. */
export default defineHttp({
  'GET users/me/oauth/asana': call =>
    answerGrantWindow(call, requireService(importServices(call.runtime).asana, 'Asana').grant),
  'GET users/me/oauth/mstodo': call =>
    answerGrantWindow(call, requireService(importServices(call.runtime).mstodo, 'Microsoft To Do').grant),
})
