/**
 * Gives the page the drawings of the icons that its sources name, step by step: `virtual:icons`, `virtual:icons/home`
 * and `virtual:icons/areas`. All others, which people may have chosen for a list of theirs, stay in small files until
 * one of them is shown.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { iconOf } from './class-names.mjs'
import { fileOfIcon, iconFiles } from './icon-files.mjs'
import { readIcons, readIconWords } from './read-icons.mjs'

const address = 'virtual:icons'
/** One for all files: home would fetch a table of 256. */
const hashOf = (/** @type {string} */ text) => createHash('sha256').update(text).digest('base64url').slice(0, 8)
/** What a search for icons goes by. */
const searchWords = 'virtual:icon-words'
/** @param {{ entrance: RegExp; home: RegExp }} sources whose icons come with these steps @returns {import('vite').Plugin} */
export function icons({ entrance, home }) {
  const all = readIcons()
  let root = ''
  let isBuild = false
  const drawingsIn = (/** @type {string[]} */ files) => {
    const used = files.flatMap(file => iconsIn(readFileSync(join(root, file), 'utf8'), all, file))
    return Object.fromEntries(used.sort().map(name => [name, all.get(name)]))
  }
  const drawingsOf = (/** @type {number} */ number) =>
    Object.fromEntries([...all].filter(([name]) => fileOfIcon(name) === number))
  // Tests show components without the page's start.
  const firstDrawings = () => drawingsIn(sourcesIn(root).filter(file => !isBuild || entrance.test(file)))
  return {
    name: 'icons',
    configResolved: config => {
      root = config.root
      isBuild = config.command === 'build'
    },
    resolveId: id => (id.startsWith(address) || id === searchWords ? `\0${id}` : undefined),
    load(id) {
      if (id === `\0${searchWords}`)
        return `export default JSON.parse(${JSON.stringify(JSON.stringify(readIconWords()))})`
      if (!id.startsWith(`\0${address}`)) return undefined
      const file = id.slice(address.length + 2)
      if (file === 'home' || file === 'areas') {
        const first = firstDrawings()
        const ofHome = drawingsIn(sourcesIn(root).filter(source => home.test(source)))
        const [drawings, earlier] =
          file === 'home' ? [ofHome, first] : [drawingsIn(sourcesIn(root)), { ...first, ...ofHome }]
        const added = Object.entries(drawings).filter(([name]) => !(name in earlier))
        return `export default ${JSON.stringify(Object.fromEntries(added))}`
      }
      if (file === 'others' && isBuild) {
        const hash = hashOf(JSON.stringify([...all]))
        for (let number = 0; number < iconFiles; number++)
          this.emitFile({
            type: 'asset',
            fileName: `assets/icons-${number}-${hash}.json`,
            source: JSON.stringify(drawingsOf(number)),
          })
        return `
          const open = async number => {
            const answer = await fetch('/assets/icons-' + number + '-${hash}.json')
            if (!answer.ok) throw new Error('Icons are missing: ' + answer.status)
            return { default: await answer.json() }
          }
          export default Array.from({ length: ${iconFiles} }, (_, number) => () => open(number))`
      }
      if (file === 'others')
        return `export default [${Array.from({ length: iconFiles }, (_, number) => `() => import('${address}/icons-${number}')`)}]`
      if (file) return `export default ${JSON.stringify(drawingsOf(Number(file.replace('icons-', ''))))}`
      return `export const icons = ${JSON.stringify(firstDrawings())}`
    },
  }
}

/** Not what something is compared with, nor a type, as in `'password' | 'text'`. */
const words = /(?<!== |[^|]\| )(['"])([a-z][a-z\d-]*)\1(?! \|[^|])/g

/**
 * Every string that is the name of an icon counts as one in use: a few words too many cost less than rules for how
 * names must be written. Classes can't be mistaken for words, so a wrong one stops the build.
 * @param {string} source @param {ReadonlyMap<string, string>} all @param {string} file
 */
export function iconsIn(source, all, file) {
  const found = [...source.matchAll(words)].map(([, , word = '']) => word)
  const classes = [...source.matchAll(/\b(?:ti ti|fa fa)-[\w-]*\w/g)].map(([classNames]) => {
    const name = iconOf(classNames) ?? ''
    if (!all.has(name))
      throw new Error(`${file}: "${classNames}" has no icon. client/ui/icons/class-names.mjs says which one draws it.`)
    return name
  })
  return [...found.filter(word => all.has(word)), ...classes]
}

/** @param {string} root */
const sourcesIn = root =>
  ['client', 'SharedUtils'].flatMap(folder =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter(file => /\.tsx?$/.test(file) && !/\.test\.tsx?$|icons.names\.ts$/.test(file))
      .map(file => join(folder, file)),
  )
