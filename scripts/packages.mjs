// Names the packages, and their parts, that the sources in some folders import: `preact`, `highlight.js/lib/core`.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const imported = /(?:^(?:import|export)(?! type\b)(?:[^'";]*from)? |\bimport\()'([^'.#/][^':]*)'/gm

/** @param {string[]} folders @returns {string[]} */
export function packagesOf(folders) {
  const files = folders.flatMap(folder =>
    readdirSync(folder, { recursive: true }).map(name => join(folder, String(name))),
  )
  // Tests in Node.js import what no page could.
  const sources = files.filter(file => /\.tsx?$/.test(file) && !/\.(test|d)\.ts$/.test(file))
  const names = sources.flatMap(file => [...readFileSync(file, 'utf8').matchAll(imported)].map(([, name = '']) => name))
  // Vite prepares programs only.
  return [...new Set(names)].filter(name => !name.startsWith('vitest') && !/\.(css|json)$/.test(name)).sort()
}
