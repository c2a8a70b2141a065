/** Labels that come from a spreadsheet and that their field lacks: whoever pastes them decides whether it gets them. */
import { addLabels, type FilledField, findNewLabels } from '#client/controls'
import { joinNames, peek, type Scope, text, writeWithName } from '#client/core'
import type { ListElement } from '#contract/lists'

const maxNamed = 10

/** Answers with the fields that got new labels, as they are then, by their uuids. */
export async function offerNewLabels(
  scope: Scope,
  listId: number,
  columns: readonly FilledField[],
): Promise<ReadonlyMap<string, ListElement>> {
  const wanted = columns
    .map(column => ({ ...column, names: findNewLabels(column) }))
    .filter(({ names }) => names.length > 0)
  const store = scope.service('TavrikStore')
  const mayAdd = scope.service('UserAccessService').can('UPDATE_LIST_ELEMENT', { listId })
  // Their ids come from the server.
  if (!wanted.length || !mayAdd || !peek(store.isOnline$)) return new Map()
  const labels = wanted.map(({ element, names }) => {
    const more = names.length > maxNamed ? ' …' : ''
    return writeWithName(element.name, `${joinNames(names.slice(0, maxNamed))}${more}`)
  })
  const count = wanted.reduce((sum, { names }) => sum + names.length, 0)
  const isWanted = await scope.service('TavrikConfirmService').confirmAsBoolean({
    title: text('TABLE_VIEW.NEW_LABELS.TITLE', { count }),
    text: text('TABLE_VIEW.NEW_LABELS.TEXT', { labels: labels.join('; ') }),
    okButtonText: text('TABLE_VIEW.NEW_LABELS.ADD'),
    okButtonClass: 'tavrik-button--primary',
    cancelButtonText: text('TABLE_VIEW.NEW_LABELS.LEAVE_OUT'),
  })
  if (!isWanted) return new Map()
  const changed = await Promise.allSettled(
    wanted.map(({ element, names }) => addLabels(scope, { listId, element, names })),
  )
  return new Map(changed.flatMap(each => (each.status === 'fulfilled' ? [[each.value.uuid, each.value]] : [])))
}
