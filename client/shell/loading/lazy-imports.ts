/** Comes with the first module that is asked for. */
import type { Module } from '#client/core'

const files = Object.entries(import.meta.glob<Module>('/client/**/*.lazy.ts', { import: 'default' }))

export const openLazyModule = (name: string): Promise<Module[]> =>
  Promise.all(files.flatMap(([path, open]) => (path.endsWith(`/${name}.lazy.ts`) ? open() : [])))
