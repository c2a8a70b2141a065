/** Writes what is set up on this server into the start page. What whoever hosts the page has written there goes first. */
import type { PageSettings } from '#contract/page-settings'
import type { ReadPageSettings } from '../page-settings'
import type { Runtime } from '../runtime'

const parts = Object.values(
  import.meta.glob<ReadPageSettings>('../**/*.page-settings.ts', { eager: true, import: 'default' }),
)
// Bounded: it is the page of whoever runs the server.
const settingsOfPage = /(<script id="tavrik-globals"[^>]*>)(.*?)(<\/script>)/s

export function writeGlobals(runtime: Runtime, html: string, page: URL): string {
  return html.replace(settingsOfPage, (_, begin: string, written: string, end: string) => {
    const read = parts.map(part => part(runtime, page))
    const services = Object.assign({}, ...read.map(each => each.services))
    const settings: PageSettings = Object.assign({}, ...read, { services }, JSON.parse(written.trim() || '{}'))
    // Nothing in a value may end the element.
    return begin + JSON.stringify(settings).replaceAll('<', '\\u003c') + end
  })
}
