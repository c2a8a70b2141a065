/**
 * The modules that load when their name is asked for. Several files share in one by bearing its name. The page's first
 * script has the paths of those that signing in needs: it would grow with each of the others.
 */
import { lazyNames, moduleOfService } from 'virtual:lazy-services'
import type { Module } from '#client/core'
import type { LazyModules } from './lazy-load'

const atEntrance = import.meta.glob<Module>('/client/account/*.lazy.ts', { import: 'default' })

async function open(name: string): Promise<readonly Module[]> {
  const file = atEntrance[`/client/account/${name}.lazy.ts`]
  return file ? [await file()] : (await import('./lazy-imports')).openLazyModule(name)
}

export const lazyModules: LazyModules = new Map(lazyNames.map(name => [name, () => open(name)]))

export { moduleOfService }
