/*
 * Counts the script files with a heavy library in them that a page parses although its texts are
 * plain. Each library is recognised by a text in its packed code. The build is searched for these
 * marks first, then a browser opens a list while a debugger session collects the names of parsed
 * scripts, and both sides are matched by file name.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { chromium } from 'playwright'
import { findChromium } from '../../scripts/chromium.mjs'
import { build } from '../../scripts/prepare.mjs'
import { accounts } from '../../server/accounts'
import { start } from '../../server/server'
import type { Figure } from '../measure'

/** A sentence or name out of each library that stays as it is when its code is packed. */
const marks = {
  editor: 'ProseMirror-hideselection',
  math: 'KaTeX parse error',
  highlighter: 'Could not find the language',
  drawing: 'upper-canvas',
  zip: 'invalid zip data',
  sheets: 'xl/workbook.xml',
  documents: 'word/document.xml',
} as const

/** Opens a list whose texts are plain, and looks through every script that the page has run. */
export async function countHeavyFiles(): Promise<Figure> {
  const client = join(build(), 'client')
  const files = readdirSync(join(client, 'assets')).filter(name => name.endsWith('.js'))
  const sources = new Map(files.map(name => [name, readFileSync(join(client, 'assets', name), 'utf8')]))
  const librariesIn = (source: string) =>
    Object.entries(marks).flatMap(([library, mark]) => (source.includes(mark) ? library : []))
  const built = new Set([...sources.values()].flatMap(librariesIn))
  const missing = Object.keys(marks).filter(library => !built.has(library))
  // A mark that is found nowhere would make its library look absent from the page, so the
  // measurement stops instead of giving a figure that is too low.
  if (missing.length) throw new Error(`No file of the build holds ${missing}: their marks are out of date`)

  const data = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const server = await start({ port: 0, data, client })
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const context = await browser.newContext({ serviceWorkers: 'block', locale: 'en' })
    const page = await context.newPage()
    const devtools = await context.newCDPSession(page)
    const run = new Set<string>()
    // Listening starts before the debugger is enabled and the page is opened, so no script goes by
    // unnoticed. Scripts without a URL become "blank" here and drop out below, as no file of the
    // build has that name.
    devtools.on('Debugger.scriptParsed', ({ url }) => run.add(basename(new URL(url || 'about:blank').pathname)))
    await devtools.send('Debugger.enable')
    const url = `http://localhost:${server.port}/`
    await context.addCookies([{ name: 'access_token', value: accounts(server.runtime).signInSample('mara'), url }])
    await page.goto(url)
    await page.getByRole('main').getByRole('link', { name: 'Rebrand' }).click()
    await page.getByText('Kick-off workshop').first().waitFor()
    // Leaves time for scripts that are loaded only after the text has appeared.
    await page.waitForTimeout(1000)
    const scripts = [...run].filter(name => sources.has(name))
    if (!scripts.length) throw new Error('The page has run no script of the build')
    const heavy = scripts.filter(name => librariesIn(sources.get(name) ?? '').length)
    return { name: 'heavy-files', value: heavy.length, note: heavy.join(', ') || `of ${scripts.length} files` }
  } finally {
    await browser.close()
    await server.stop()
    rmSync(data, { recursive: true })
  }
}
