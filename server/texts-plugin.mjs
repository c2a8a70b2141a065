import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const folder = join(import.meta.dirname, '../localization')

/** The page loads none of these. */
export const isOfServer = (/** @type {string} */ file) => /^server\b/.test(file)
/** The page's that the server writes too. */
const sharedFiles = /^(activities|forms\.run)\.json$/
const sharedKeys =
  /^((ACTIVITY_ENRICHMENTS|VIEW_MODI|USER_VIEW_NAMES)\.|(ALL_USERS_GROUP|AUTOMATION|AUTOMATIONS\.UNKNOWN|LIST_ADD_ONS\.CALENDAR_SYNC\.NAME|LIST_ENTRIES\.UNTITLED_ENTRY|MEETING|PUBLIC|REPEATER|SOMEONE|UNKNOWN_USER)$)/

/** @param {string} language */
function readTexts(language) {
  const texts = readdirSync(join(folder, language)).flatMap(file =>
    Object.entries(JSON.parse(readFileSync(join(folder, language, file), 'utf8'))).filter(
      ([key]) => isOfServer(file) || sharedFiles.test(file) || sharedKeys.test(key),
    ),
  )
  return JSON.stringify(Object.fromEntries(texts))
}

/**
 * Gives the server its texts, as `virtual:server-texts`: each language with a function that reads it, so that those that
 * nobody needs cost nothing.
 * @returns {import('vite').Plugin}
 */
export const serverTexts = () => ({
  name: 'server-texts',
  resolveId: id => (id === 'virtual:server-texts' ? `\0${id}` : undefined),
  load(id) {
    if (id !== '\0virtual:server-texts') return undefined
    const languages = readdirSync(folder, { withFileTypes: true }).flatMap(entry =>
      entry.isDirectory() ? `${entry.name}: () => JSON.parse(${JSON.stringify(readTexts(entry.name))})` : [],
    )
    return `export const texts = {${languages.join()}}`
  },
})
