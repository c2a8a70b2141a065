/** Stands in a .ts file on purpose: in .tsx files Vite's search for packages takes `import.meta.glob` for React's. */
import type { Module } from '#client/core'

export const modules = Object.values(
  import.meta.glob<Module>('/client/**/*.module.ts', { eager: true, import: 'default' }),
)
const files = import.meta.glob<Record<string, string>>('/localization/en/*.json', { eager: true, import: 'default' })
export const englishTexts: Record<string, string> = Object.assign({}, ...Object.values(files))
