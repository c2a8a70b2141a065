import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from '@formatjs/icu-messageformat-parser'
import { isOfServer } from '../../../server/texts-plugin.mjs'
import { entrance, home, screens } from '../loading/steps.mjs'

const address = 'virtual:texts'
const folder = join(import.meta.dirname, '../../../localization')
const steps = ['entrance', 'home', 'areas', ...Object.keys(screens)]
/** Of the others the page's first script has one path each. */
const nearLanguages = ['en', 'de']

/** The language whose texts a file of the build holds, but for English. @param {{ moduleIds?: string[] }} file */
export const languageOf = ({ moduleIds = [] }) =>
  moduleIds.flatMap(id => /virtual:texts\/(?!en\b)(\w+)/.exec(id)?.[1] ?? [])[0]

const findLanguages = () =>
  readdirSync(folder, { withFileTypes: true }).flatMap(entry => (entry.isDirectory() ? entry.name : []))

/** @param {string} language @param {string} file */
const readTexts = (language, file, isWanted = (/** @type {string} */ _key) => true) =>
  Object.entries(JSON.parse(readFileSync(join(folder, language, file), 'utf8')))
    .filter(([key]) => isWanted(key))
    .map(([key, wording]) => [key, wording.includes('{') ? parse(wording, { ignoreTag: true }) : wording])

/** @param {string} language */
const filesOf = language => steps.map(step => `${step}: () => import('${address}/${language}/${step}')`)
/** @param {string} language */
const pathOf = language =>
  nearLanguages.includes(language) ? `{${filesOf(language)}}` : `far(() => import('${address}/${language}'))`

/**
 * Gives the page the texts of a language, with the English ones that it lacks: `virtual:texts/de/entrance`, `…/home` and
 * `…/areas`. Screens that come before the areas have theirs in `…/form` and `…/account`. `virtual:texts` names the
 * languages that there are.
 * @returns {import('vite').Plugin}
 */
export function texts() {
  /** @type {Set<string>} */
  let namedByHome = new Set()
  const stepOf = (/** @type {string} */ file, /** @type {string} */ key) => {
    if (isOfServer(file)) return 'server'
    if (entrance.texts.has(file)) return 'entrance'
    return home.texts.has(file) || namedByHome.has(key) ? 'home' : 'areas'
  }
  /** Those of single screens stand among the areas', too. */
  const textsOf = (/** @type {string} */ language, /** @type {string} */ step) =>
    screens[step]
      ? readTexts(language, screens[step])
      : readdirSync(join(folder, language)).flatMap(file =>
          readTexts(language, file, key => stepOf(file, key) === step),
        )
  return {
    name: 'texts',
    // Messages are read here, so the built page needs no reader. Tests hand in messages as they are written.
    config: (_, { command }) =>
      command === 'build'
        ? {
            resolve: {
              alias: [
                {
                  find: /^@formatjs\/icu-messageformat-parser$/,
                  replacement: '@formatjs/icu-messageformat-parser/no-parser.js',
                },
              ],
            },
          }
        : {},
    buildStart() {
      const sources = readdirSync('client', { recursive: true, encoding: 'utf8' })
        .map(name => join('client', name))
        .filter(name => /\.tsx?$/.test(name) && home.sources.test(name))
      const keys = sources.flatMap(name => readFileSync(name, 'utf8').match(/(?<=')[A-Z][A-Z_.]+(?=')/g) ?? [])
      namedByHome = new Set(keys)
    },
    resolveId: id => (id.startsWith(address) ? `\0${id}` : undefined),
    load(id) {
      if (!id.startsWith(`\0${address}`)) return undefined
      const [, language, step = ''] = id.split('/')
      if (!language)
        return `const open = (find, step) => () => find().then(({ files }) => files[step]())
          const far = find => Object.fromEntries(${JSON.stringify(steps)}.map(step => [step, open(find, step)]))
          export const languages = {${findLanguages().map(name => `${name}: ${pathOf(name)}`)}}`
      if (!step) return `export const files = {${filesOf(language)}}`
      const texts = Object.fromEntries(textsOf(language, step))
      const english = Object.fromEntries(textsOf('en', step).filter(([key]) => !(key in texts)))
      return `export const texts = ${JSON.stringify(texts)}; export const english = ${JSON.stringify(english)}`
    },
    hotUpdate({ file, modules }) {
      if (!file.startsWith(folder) || this.environment.name !== 'client') return modules
      this.environment.moduleGraph.invalidateAll()
      this.environment.hot.send({ type: 'full-reload' })
      return []
    },
  }
}
