/** Lists in the sidebar take entries that are dropped on them. */
import { joinSentences, type Point, peek, type Scope, text } from '#client/core'
import { explainNewReaders, explainWhatStays, nameInSentence } from '#client/lists'
import type { RowTarget } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { Permission } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'

/** In pixels, from the edges of the window. */
const [topEdge, sideEdge] = [50, 50]

/** For `findTarget` of `rowDrags`. */
export function listTargets(scope: Scope): (entry: ListEntry, point: Point) => RowTarget | undefined {
  const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { getListElementMapSuggestions } = scope.service('ListModelService')
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const confirms = scope.service('TavrikConfirmService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const may = ({ id }: List, permission: Permission) =>
    hasPermissionsInResource({ listId: id, permissions: [permission] })

  /** With the values that the other list has a field for. */
  async function move(entry: ListEntry, source: List, target: List): Promise<void> {
    try {
      const suggestions = await getListElementMapSuggestions({
        sourceListAllId: source.uuid,
        targetListAllId: target.uuid,
      })
      const name = entry.displayString || nameInSentence(source)
      const consequences = joinSentences([
        explainWhatStays(entry, suggestions, target),
        await explainNewReaders(scope, [entry], source, target),
      ])
      const question = {
        title: text('MOVE_LIST', { list: name }),
        text: consequences,
        okButtonText: text('BUTTONS.MOVE'),
      }
      if (consequences && !(await confirms.confirmAsBoolean(question))) return
      const moving = store.entries({ listId: entry.listId }).moveListEntriesToList({
        targetListId: target.id,
        listEntryUuids: [entry.uuid],
        listEntryUuidMap: { [entry.uuid]: createUUID() },
        suggestionsMap: suggestions.suggestionsMap,
        deprecateSourceEntries: true,
      })
      await store.dispatch(moving)
      toasts.success(text('COLUMN.MOVED', { name, list: target.name }))
    } catch (error) {
      console.error('An entry was not moved to another list', error)
      toasts.error(text('COLUMN.NOT_MOVED', { list: target.name }), { message: entry.displayString ?? '' })
    }
  }

  // ---- Where the sidebar is folded, it opens while an entry is held near it or at the top
  const bus = scope.service('ApplicationEventBus')
  const { getWidthForDockMode } = scope.service('TavrikUiDialogService')
  let isAtLists = false
  function follow({ x, y }: Point): void {
    const isNear = y < topEdge || x < (isAtLists ? getWidthForDockMode('outerLeft') : sideEdge)
    if (isNear === isAtLists) return
    isAtLists = isNear
    bus.emit(`tavrik-move-entry-to-list:${isNear ? 'drag' : 'dragend'}`)
  }
  const leave = () => follow({ x: Number.POSITIVE_INFINITY, y: Number.POSITIVE_INFINITY })
  scope.own(bus.on('tavrik-ui-drag-and-drop.dragend', leave))
  scope.own(leave)

  return (entry, { x, y }) => {
    follow({ x, y })
    const element = document.elementFromPoint(x, y)?.closest('a[resource-type=list]')
    const lists = peek(allListsById$)
    const source = lists[entry.listId]
    const target = lists[Number(element?.getAttribute('resource-id'))]
    if (!element || !source || !target || source === target) return undefined
    // The original goes to the archive of its list.
    if (!may(source, 'deprecateListEntries') || !may(target, 'createListEntries')) return undefined
    return { element, onDrop: () => move(entry, source, target) }
  }
}
