/** The modules that load when their name is asked for. Several files share in one by bearing its name. */
import { moduleOfService } from 'virtual:lazy-services'
import { groupBy } from 'es-toolkit'
import type { Module } from '#client/core'
import type { LazyModules } from './lazy-load'

const files = Object.entries(import.meta.glob<Module>('/client/**/*.lazy.ts', { import: 'default' }))
const nameOf = ([path]: readonly [string, unknown]) => path.replace(/^.*\/|\.lazy\.ts$/g, '')

export const lazyModules: LazyModules = new Map(
  Object.entries(groupBy(files, nameOf)).map(([name, shares]) => [name, shares.map(([, open]) => open)]),
)

export { moduleOfService }
