/** Finds what the areas say about their actions, in files `<area>.handlers.ts`. */
import type { ActionHandlers, Collaborators } from '../interfaces'
import { describeChange } from './describe-change'
import type { AnyHandler, Handlers } from './handlers'
import { joinRun } from './join-run'
import { findNotices } from './notices'

/**
 * Eager loading has every factory at hand when makeHandlers runs, so it needs no await and `load`
 * has nothing to do.
 */
const files = import.meta.glob<(collaborators: Collaborators) => ActionHandlers>('./*.handlers.ts', {
  eager: true,
  import: 'default',
})

export function makeHandlers(collaborators: Collaborators): Handlers {
  // All areas share one map by action name: if two files define the same name, the later one
  // replaces the earlier.
  const handlers = new Map(
    Object.values(files).flatMap(make => Object.entries(make(collaborators)) as [string, AnyHandler][]),
  )
  return { get: name => handlers.get(name), load: async () => {}, joinRun, describeChange, findNotices }
}
