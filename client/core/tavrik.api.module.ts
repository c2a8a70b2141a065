import { sanitizeHtml } from './html'
import { module } from './module'
import { afterContent } from './screen/after-content'

declare global {
  var tavrikApi: unknown
}

/** In milliseconds. Before, the screen may not have begun to load. */
const headStart = 3000

export default module('tavrik.api', { requires: ['mobrin.utils'] }).run(
  ['Injector', 'PageScope'],
  ({ Injector, PageScope }) => {
    async function fetchTheRest(): Promise<void> {
      // Most screens show markup sooner or later, and then at once.
      const [{ makeScriptInterface }] = await Promise.all([import('./script-interface'), sanitizeHtml('')])
      globalThis.tavrikApi = makeScriptInterface(Injector)
    }
    // Without a connection it comes with the next start, and markup with its first use.
    const fetchQuietly = () => void fetchTheRest().catch(() => {})
    // A page that waits for its first screen is idle too, and that screen is to have the connection to itself.
    const fetchAfterContent = () =>
      afterContent(PageScope, () => (globalThis.requestIdleCallback ?? setTimeout)(fetchQuietly))
    PageScope.after(headStart, fetchAfterContent)
  },
)
