import { ignoreCancel, peek, type Scope, tavrikIsOnMobilePhone } from '#client/core'
import { findDialog } from '#client/ui'
import type { TableController } from './table-controller'

/** Finds what asks for a new field and shows its column: nothing for those who may add none. */
export function fieldCreation(scope: Scope, table: TableController): () => (() => void) | undefined {
  const create = findDialog(scope, 'CreateElementDialog')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  return () => {
    const { id: listId } = peek(table.list$)
    if (!create || !hasPermissionsInResource({ listId, permissions: ['createListElements'] })) return undefined
    return () =>
      void create({ listId })
        .open()
        .then(({ uuid }) => {
          table.showColumn(uuid)
          // What is typed next belongs into the framed cell, not to the button.
          if (peek(table.cells.range$) && !tavrikIsOnMobilePhone) table.cells.typing.focus()
        })
        .catch(ignoreCancel)
  }
}
