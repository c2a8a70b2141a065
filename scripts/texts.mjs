// `npm run texts -- add KEY "English words" de="…" fr="…"`: writes a text into each language that is given, where its
// neighbours stand. Given again, it adds the languages that were left out. Without anything it names what is left out.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root, stop } from './prepare.mjs'

const folder = join(root, 'localization')
const untranslatedFile = join(folder, 'untranslated.json')
const languages = readdirSync(folder, { withFileTypes: true }).flatMap(entry => (entry.isDirectory() ? entry.name : []))

/** @typedef {Record<string, string>} Texts */
/** @param {string} file */
const read = file => JSON.parse(readFileSync(file, 'utf8'))
/** @param {string} file @param {unknown} content */
const write = (file, content) => writeFileSync(file, `${JSON.stringify(content, null, 2)}\n`)

/** @type {[file: string, texts: Texts][]} */
const english = readdirSync(join(folder, 'en')).map(file => [file, read(join(folder, 'en', file))])

/** How many of their first names two keys share. @param {string} one @param {string} other */
function kinship(one, other) {
  const names = other.split('.')
  const different = one.split('.').findIndex((name, place) => name !== names[place])
  return different < 0 ? names.length : different
}

/** In the file with most of those that are most like it, behind the last of them. @param {string} key */
function findPlace(key) {
  const closest = Math.max(...english.flatMap(([, texts]) => Object.keys(texts).map(other => kinship(key, other))))
  if (closest === 0) return undefined
  const relatives = english.map(([file, texts]) => ({
    file,
    others: Object.keys(texts).filter(other => kinship(key, other) === closest),
  }))
  const { file, others } = relatives.reduce((most, next) => (next.others.length > most.others.length ? next : most))
  return { file, other: others.at(-1) }
}

/** @param {string} key @param {Texts} wordings : by language */
function add(key, wordings) {
  let file = english.find(([, texts]) => key in texts)?.[0]
  if (!file) {
    if (!wordings.en) stop(`${key} is new: what does it say in English?`)
    const place = findPlace(key)
    if (!place) return stop(`No text begins like ${key}. Write it into the file of its area in localization/en first.`)
    file = place.file
    const texts = Object.entries(english.find(([name]) => name === place.file)?.[1] ?? {})
    texts.splice(texts.findIndex(([other]) => other === place.other) + 1, 0, [key, wordings.en])
    write(join(folder, 'en', file), Object.fromEntries(texts))
  }
  const order = Object.keys(read(join(folder, 'en', file)))
  for (const [language, wording] of Object.entries(wordings)) {
    if (!languages.includes(language)) stop(`There is no language ${language}.`)
    const path = join(folder, language, file)
    const texts = { ...read(path), [key]: wording }
    write(path, Object.fromEntries(order.flatMap(name => (name in texts ? [[name, texts[name]]] : []))))
  }
  const missing = languages.filter(language => !(key in read(join(folder, language, String(file)))))
  const others = read(untranslatedFile).filter((/** @type {string} */ other) => other !== key)
  write(untranslatedFile, missing.length ? [...others, key].sort() : others)
  console.log(`${key}: localization/*/${file}${missing.length ? `, not yet in ${missing.join(', ')}` : ''}`)
}

const [command, key, ...given] = process.argv.slice(2)
if (command === 'add' && key) {
  const wordings = given.map(each => /^([a-z]{2})=(.*)$/s.exec(each)?.slice(1) ?? ['en', each])
  add(key, Object.fromEntries(wordings))
} else if (command) stop('npm run texts -- add KEY "English words" de="…"')
else console.log(read(untranslatedFile).join('\n') || 'Every text stands in all languages.')
