import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { skipFacades } from './skip-facades.mjs'

const sources: Record<string, string> = {
  page: `export const open = async () => {
    const { default: greeting, name } = await import('greeting')
    const { name: other } = await import('farewell')
    return [greeting(), name, other]
  }`,
  greeting: `import { part } from 'part'; export default () => part + 'lo'; export const name = 'greeting'`,
  farewell: `import { part } from 'part'; export const name = 'farewell' + part`,
  part: `export const part = 'hel'`,
}

test('what is imported later comes from the file that holds it, under its own names', async () => {
  const outDir = mkdtempSync(join(tmpdir(), 'tavrik-facades-'))
  onTestFinished(() => rmSync(outDir, { recursive: true }))
  const written = {
    name: 'written',
    resolveId: (id: string) => (id in sources ? `\0${id}` : undefined),
    load: (id: string) => sources[id.slice(1)],
  }
  await build({
    configFile: false,
    logLevel: 'silent',
    publicDir: false,
    plugins: [written, skipFacades()],
    build: {
      outDir,
      modulePreload: false,
      rolldownOptions: {
        input: { page: 'page' },
        preserveEntrySignatures: 'strict',
        // Else the bundler leaves the facades out by itself, which it can't with the page's files.
        experimental: { chunkOptimization: false },
        output: {
          entryFileNames: '[name].mjs',
          chunkFileNames: '[name].mjs',
          codeSplitting: { groups: [{ name: 'both', test: /greeting|farewell|part/ }] },
        },
      },
    },
  })
  expect(readdirSync(outDir).sort()).toEqual(['both.mjs', 'page.mjs'])
  const { open } = await import(/* @vite-ignore */ pathToFileURL(join(outDir, 'page.mjs')).href)
  expect(await open()).toEqual(['hello', 'greeting', 'farewellhel'])
})
