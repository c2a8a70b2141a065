import { sanitizeHtml } from './html'
import { makeLogger } from './logger'
import { module } from './module'

declare global {
  var tavrikApi: unknown
}

export default module('mobrin.utils', { requires: ['tavgular'] })
  .factory('Logger', ['globals'], makeLogger)
  .run(['Injector'], ({ Injector }) => {
    // Nobody types into the console before the page stands there.
    const whenIdle = globalThis.requestIdleCallback ?? setTimeout
    whenIdle(async () => {
      // Most screens show markup sooner or later, and then at once.
      void sanitizeHtml('')
      const { makeScriptInterface } = await import('./script-interface')
      globalThis.tavrikApi = makeScriptInterface(Injector)
    })
  })
