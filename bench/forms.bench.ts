/** How much a guest's browser fetches until they can type in a published form. `… each` names every request. */
import { sortBy } from 'es-toolkit'
import { chromium } from 'playwright'
import { makeControl, makePage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { findChromium } from '../scripts/chromium.mjs'
import { build } from '../scripts/prepare.mjs'
import { accounts } from '../server/accounts'
import { start } from '../server/server'
import { makeList } from './lists'
import { type Figure, median } from './measure'
import { watchWire } from './start/wire'

/**
 * Reads the first argument alone. The word each means one run and a note with every request that
 * is listed; otherwise there are five runs and the six largest.
 */
export default async function forms([detail]: string[]): Promise<Figure[]> {
  const server = await start({ port: 0, data: ':memory:', client: `${build()}/client` })
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const token = accounts(server.runtime).signInSample('mara')
    const { listId, title } = await makeList(server.runtime, [token], 0)
    const act = server.runtime.actAs({ user: accounts(server.runtime).findCaller(token)?.user })
    // Both questions are tied to the title element of the list; they differ in the type of their
    // control.
    const ask = (question: string, type = 'textInput') => makeControl(type, { elementId: title?.id, title: question })
    const pages = [makePage(String, { title: 'Enquiry', controls: [ask('Name'), ask('E-mail', 'emailInput')] })]
    // Chosen here because the address of the form needs it as well.
    const uuid = createUUID()
    const form = { type: viewTypes.FORM, name: 'Form', isPublic: true, settings: { pages, showProgress: true } }
    await act('CREATE_LIST_VIEW', { listId, uuid }, form)
    // Publishing gives the short id under which a guest, whose browser has no token, opens the
    // form.
    const { shortId } = await act('PUBLISH_LIST', { id: listId }, { roleId: 'writeOnlyListUser' })

    const weights: number[] = []
    let note = ''
    // A fresh context for each run begins with an empty cache, so no run profits from the one
    // before.
    for (let run = 0; run < (detail === 'each' ? 1 : 5); run++) {
      // What the service worker fetches ahead does not count.
      const context = await browser.newContext({ serviceWorkers: 'block', locale: 'en' })
      const page = await context.newPage()
      // Watching begins before the page is opened, so that the document itself is among the
      // answers.
      const wire = watchWire(server.port)
      await page.goto(`http://localhost:${server.port}/f/${shortId}/enquiry?v=${uuid}`)
      // Fill waits until the field is there and can be edited, which marks the moment a guest can
      // type. The weight is read right after it.
      await page.getByRole('textbox', { name: 'E-mail' }).fill('ana@example.org')
      weights.push(wire.getKilobytes())
      // Largest first. Fonts are left out of this list, and so out of the number of requests in
      // the note.
      const largest = sortBy(wire.answers, [({ bytes }) => -bytes]).filter(({ path }) => !path.endsWith('.woff2'))
      note = `${largest.length} requests: ${largest
        .slice(0, detail === 'each' ? undefined : 6)
        .map(({ path, bytes }) => `${path.replace(/^.*\/|-[\w-]{8}(?=\.)/g, '')} ${(bytes / 1000).toFixed(1)}`)
        .join(', ')}`
      wire.stop()
      await context.close()
    }
    return [{ name: 'form-kb', value: median(weights), note }]
  } finally {
    await browser.close()
    await server.stop()
  }
}
