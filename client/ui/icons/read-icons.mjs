// The drawings of all icons. Read as files: imported, their types would add seconds to every check.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

/** @typedef {[tag: string, attributes: { d: string, fill?: string }][]} Drawing */

/** @param {string} kind @returns {[name: string, drawing: Drawing][]} */
const read = kind => Object.entries(JSON.parse(readFileSync(createRequire(import.meta.url).resolve(`@tabler/icons/tabler-nodes-${kind}.json`), 'utf8')))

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
