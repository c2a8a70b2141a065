/** Makes, renames and deletes columns and sections. These are categories of a field, so the whole list has the change. */
import { createCategoryForListElement, peek, type Scope } from '#client/core'
import type { FilterTree } from '#contract/entries'
import type { Category, ListElement } from '#contract/lists'
import type { BoardAxis } from './board/board'
import { type Track, trackOf } from './board/combinations'
import type { Kanban } from './kanban-controller'

const atOnce = { waitForServerResponse: true, manualErrorHandling: true } as const

export function makeTrackEditing(scope: Scope, kanban: Kanban) {
  const { board, context } = kanban
  const store = scope.service('TavrikStore')
  const bulk = scope.service('BulkOperationService')
  const listId = peek(context.list$).id
  const save = (element: ListElement): Promise<ListElement> =>
    store.dispatch(
      store.element({ listId, uuid: element.uuid }).update(element as never),
      atOnce,
    ) as Promise<ListElement>
  const orderOf = (element: ListElement) => store.categorySortOrder({ listId, elementId: element.id })

  async function addCategory(element: ListElement, name: string): Promise<Category & { id: number }> {
    return (await createCategoryForListElement({ listElement: element, name, save })) as Category & { id: number }
  }

  return {
    addCategory,
    async rename(element: ListElement, track: Track, name: string): Promise<void> {
      const categories = element.elementData?.predefinedCategories ?? []
      if (!categories.some(({ id }) => id === track.ids[0])) return
      await save({
        ...element,
        elementData: {
          ...element.elementData,
          predefinedCategories: categories.map(category =>
            category.id === track.ids[0] ? { ...category, name } : category,
          ),
        },
      })
    },
    /** The entries without a value get one, and its column stands where theirs did. Nothing is hidden before they moved. */
    async nameEntriesWithoutValue(given: {
      axis: BoardAxis
      track: Track
      name: string
      filter: FilterTree
    }): Promise<void> {
      const { axis, track, name, filter } = given
      const element = kanban.elementOf(axis)
      const tracks = kanban.tracksOf(axis)
      const before = tracks[tracks.findIndex(({ key }) => key === track.key) - 1]
      const { id } = await addCategory(element, name)
      const place = { beforeAnchorId: before ? [...before.ids] : -1, toSortId: [id] }
      await store.dispatch(orderOf(element).sort(place as never), atOnce)
      await bulk.setValuesOfListEntriesViaFilter({
        list: peek(context.list$),
        listElement: element,
        filter,
        bulkOperationMode: 'set',
        valueToSet: [id],
      })
      board.hide(axis, track)
    },
    /** Its entries stay and lose the value. */
    async remove(axis: BoardAxis, track: Track): Promise<void> {
      const order = orderOf(kanban.elementOf(axis))
      await store.dispatch(order.deleteCombination({ combination: [...track.ids] }), { waitForServerResponse: true })
      board.hide(axis, track)
    },
    /** The last column, or section, of their own. */
    async addPerson(axis: BoardAxis, userId: number): Promise<void> {
      const last = kanban.tracksOf(axis).at(-1)
      const place = { beforeAnchorId: last ? [...last.ids] : -1, toSortId: [...trackOf([userId]).ids] }
      await store.dispatch(orderOf(kanban.elementOf(axis)).sort(place as never))
    },
  }
}
