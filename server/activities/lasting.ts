import type { ResourceChange } from '../action'

/** Without what was done to entries that the same write went on to delete: nothing can refer to them any more. */
export function withoutVanished(changes: readonly ResourceChange[]): readonly ResourceChange[] {
  const gone = new Set(
    changes.flatMap(change => (change.resource === 'LIST_ENTRY' && !change.after ? change.before?.id : [])),
  )
  return gone.size
    ? changes.filter(change => !(change.resource === 'LIST_ENTRY' && change.after && gone.has(change.after.id)))
    : changes
}
