/*
 * Counts the examples of the CommonMark specification whose words survive the conversion from
 * markdown to HTML and back. It builds a small page into a temporary directory, serves it, and
 * lets the page's `keepsWords` judge one example after another in a browser.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { tests } from 'commonmark-spec'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'
import type { Figure } from '../measure'

/** In a browser, since people's texts are converted there. `isEach` names those that lose some. */
export async function countKeptWords(isEach: boolean): Promise<Figure> {
  const out = mkdtempSync(join(tmpdir(), 'tavrik-bench-'))
  const page = {
    outDir: out,
    emptyOutDir: true,
    copyPublicDir: false,
    rolldownOptions: { input: ['bench/rich-text/words.html'] },
  }
  const options = { logLevel: 'error', build: page, environments: { client: { build: page } } } as const
  await build(options)
  // Port 0 takes any free port, so the address has to be read from `resolvedUrls`.
  const server = await preview({ ...options, preview: { port: 0, open: false } })
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const tab = await browser.newPage()
    await tab.goto(`${server.resolvedUrls?.local[0]}bench/rich-text/words.html`)
    // The page's script puts this function on `window` itself, so it may not be there yet when the
    // page has loaded.
    await tab.waitForFunction(() => 'keepsWords' in window)
    // The specification writes a tab as an arrow in its examples.
    const examples = tests.map(({ markdown }) => markdown.replaceAll('→', '\t'))
    const kept = await tab.evaluate(async markdowns => {
      const { keepsWords } = window as unknown as { keepsWords(markdown: string): Promise<boolean> }
      const answers: boolean[] = []
      for (const markdown of markdowns) answers.push(await keepsWords(markdown))
      return answers
    }, examples)
    // Examples are printed counting from one: index 0 appears as 1.
    if (isEach)
      for (const [index, isKept] of kept.entries()) if (!isKept) console.log(index + 1, JSON.stringify(examples[index]))
    return { name: 'words-kept', value: kept.filter(Boolean).length, note: `of ${examples.length}` }
  } finally {
    await browser.close()
    await server.close()
    rmSync(out, { recursive: true })
  }
}
