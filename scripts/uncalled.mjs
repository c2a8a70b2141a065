// Finds exported functions, components and values that the product never uses: a re-export in an `index.ts`, a test, a
// sample or a bench is no use. Goes by names alone, so one that shares its name with something else is not found.
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'

/** What stays although nothing here uses it, by the reason. @type {Record<string, string[]>} */
const keptFor = {
  'scripts from outside call it as tavrikApi.utils, like all in the files for-scripts.ts': [
    'asyncReplaceValuesThatMatchRecursively',
    'calculateMinimumAndMaximumDate',
    'diffArrayWithObjects',
    'escapeHtmlAndTemplateMarkup',
    'escapeRegExpReplacement',
    'getAppProtocolFromHostname',
    'getDarkerColor',
    'getDurationDiff',
    'getPossibleTaskElements',
    'getScoreForEntry',
    'getTextSelection',
    'getTimeSpanInDays',
    'HSLToHex',
    'insertElementAtCaretPosition',
    'isTextContextMenuEvent',
    'matchesSearchQuery',
    'moveObjectInArrayInFrontOfAnchor',
    'orderListEntriesForSources',
    'placeCaretAtEndOfInputElement',
    'rangesOverlap',
    'replaceValuesThatMatchRecursively',
    'sizeOfObjectInBytes',
  ],
  'it makes the questions that luceneSearch of the store answers': ['TavrikLuceneService'],
  'the catalogue shows all icons': ['loadAllIcons'],
  'tests go through all of them': ['allActions', 'exportedElsewhere', 'exportedTables'],
  'tests draw the same numbers again': ['makeRandom'],
}
const kept = new Set(Object.values(keptFor).flat())

const isForTests = (/** @type {string} */ file) =>
  /\.(test|cases|sample|bench)\.tsx?$|(^|\/)(testing|fakes)\b|^client\/catalogue\//.test(file)
const isRead = (/** @type {string} */ file) =>
  /\.(ts|tsx|mjs)$/.test(file) && !isForTests(file) && file !== 'scripts/uncalled.mjs'

export function uncalledFaults() {
  /** @type {[string, string][]} */
  const files = [
    ...['SharedUtils', 'sdk', 'server', 'client', 'scripts']
      .flatMap(folder => readdirSync(folder, { recursive: true }).map(name => posix.join(folder, String(name))))
      .map(file => file.replaceAll('\\', '/')),
    'vite.config.ts',
    'vitest.config.ts',
  ]
    .filter(isRead)
    .map(file => [file, codeOf(readFileSync(file, 'utf8'))])

  /** @type {Map<string, { file: string, count: number }>} */
  const exported = new Map()
  for (const [file, code] of files)
    for (const [, name = ''] of code.matchAll(
      /^export (?:abstract |async )*(?:function\*?|const|let|class) ([\w$]+)/gm,
    ))
      exported.set(name, { file, count: 0 })
  for (const [, code] of files)
    for (const [name] of code.matchAll(/[\w$]+/g)) {
      const found = exported.get(name)
      if (found) found.count++
    }

  const idle = [...exported].filter(
    ([name, { file, count }]) => count < 2 && !kept.has(name) && !file.endsWith('/for-scripts.ts'),
  )
  const outdated = [...kept].filter(name => (exported.get(name)?.count ?? 2) > 1)
  return [
    ...idle.map(([name, { file }]) => `${file}: nothing in the product uses ${name}`),
    ...outdated.map(name => `scripts/uncalled.mjs: ${name} is used or gone, and needs no exception`),
  ]
}

/** Without comments and re-exports. @param {string} text */
const codeOf = text => text.replace(/\/\*[\s\S]*?\*\/|(?<=^|\s)\/\/.*$|^export (?:type )?\{[^}]*\} from .*$/gm, '')
