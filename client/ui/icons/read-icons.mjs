// The drawings of all icons. Read as files: imported, their types would add seconds to every check.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { iconOf } from './class-names.mjs'

/** @typedef {[tag: string, attributes: { d: string, fill?: string }][]} Drawing */

/** @param {string} kind @returns {[name: string, drawing: Drawing][]} */
const read = kind =>
  Object.entries(
    JSON.parse(readFileSync(createRequire(import.meta.url).resolve(`@tabler/icons/tabler-nodes-${kind}.json`), 'utf8')),
  )

/**
 * By name: the path of the lines, and behind a bar that of the areas filled with colour.
 * @returns {Map<string, string>}
 */
export function readIcons() {
  const icons = new Map()
  for (const [name, drawing] of read('outline')) {
    const areas = drawing.filter(([, { fill }]) => fill)
    const lines = pathOf(drawing.filter(([, { fill }]) => !fill))
    icons.set(name, areas.length ? `${lines}|${pathOf(areas)}` : lines)
  }
  for (const [name, drawing] of read('filled')) icons.set(`${name}-filled`, `|${pathOf(drawing)}`)
  return icons
}

/** Every piece begins with an absolute move, so they can follow each other in one path. @param {Drawing} drawing */
const pathOf = drawing => drawing.map(([, { d }]) => d).join('')

/** What suits a list or workspace stands first while nobody searches. */
const firstCategories = [
  'Document',
  'Buildings',
  'Nature',
  'Food',
  'Map',
  'Vehicles',
  'Sport',
  'Animals',
  'Health',
  'Weather',
  'E-commerce',
  'Design',
]

/**
 * By name, the words that describe an icon. Left out are those that are crossed out, and those whose classes mean
 * another one.
 * @returns {Record<string, string>}
 */
export function readIconWords() {
  const file = join(
    dirname(createRequire(import.meta.url).resolve('@tabler/icons/tabler-nodes-outline.json')),
    'icons.json',
  )
  /** @type {{ name: string, category: string, tags: unknown[] }[]} */
  const described = Object.values(JSON.parse(readFileSync(file, 'utf8')))
  /** Variants such as "file-plus" come behind all plain ones. @param {{ name: string, category: string }} icon */
  const rankOf = ({ name, category }) => (firstCategories.indexOf(category) + 1 || 50) + (name.includes('-') ? 20 : 0)
  const offered = described
    .filter(({ name }) => !name.endsWith('-off') && iconOf(`ti ti-${name}`) === name)
    .sort((a, b) => rankOf(a) - rankOf(b))
  return Object.fromEntries(
    offered.map(({ name, tags }) => [
      name,
      [
        ...new Set(
          tags
            .join(' ')
            .toLowerCase()
            .split(/[\s-]+/),
        ),
      ].join(' '),
    ]),
  )
}
