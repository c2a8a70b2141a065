import { isEqual, sortBy } from 'es-toolkit'
import type { Category, ListElement } from '#contract/lists'
import { changeValuesOfEntries } from '#shared/entries/bulk'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { readColumns } from '#shared/queries/kanban'
import { isCategoryDone, isCategoryTodo } from '#shared/tasks/tasks'
import { type ActionCall, defineAction } from '../../action'
import { changeEntries } from '../../entries/step'
import { getVisibleList, seesSomeOnly } from '../../entries/visible-list'
import { readBoardSurroundings } from '../../queries/boards'
import { listTarget, requireRight } from '../../rights/rights'
import { findColumnOrder, keepUnseenColumns, writeColumnOrder } from '../column-orders'
import { readShownOrder } from '../column-sight'
import { changeElement, getElementFor } from '../elements'

type Call = ActionCall<'DELETE_CATEGORIES_COMBINATION'>

export default defineAction(
  'DELETE_CATEGORIES_COMBINATION',
  call => {
    const { database, now, identifiers } = call
    const { listId, elementId } = identifiers
    const combination = sortBy(call.payload.combination, [Number])
    const element = getElementFor(call, 'updateCategoriesSortOrder', listId, elementId)
    requireRight(call, listTarget(listId), 'updateListEntries')
    if (!combination.length) throw new TavrikError('NOT_ELIGIBLE', 'Entries without a value have none to lose')
    const category = combination.length === 1 ? getCategoryToArchive(call, element, combination[0]) : undefined

    const { right, list, sees } = getVisibleList(call, listId)
    const key = `${element.uuid}_${typeNameOf(element) === 'Persons' ? 'persons' : 'categories'}`
    const heldBy = (entry: object) => ((entry as Record<string, unknown>)[key] ?? []) as number[]
    const holdsJustThese = (entry: Parameters<typeof sees>[0]) =>
      !entry.deprecated_at && isEqual(sortBy(heldBy(entry), [Number]), combination)
    // A category goes for everybody, and from the entries that hold others besides. A column of several is one's own.
    const isMeant = category
      ? (entry: object) => heldBy(entry).includes(category.id as number)
      : (entry: Parameters<typeof sees>[0]) => holdsJustThese(entry) && sees(entry)
    const listEntryUuids = [...list.values()].filter(isMeant).map(({ uuid }) => uuid)
    const { changes } = changeEntries(call, step =>
      changeValuesOfEntries(step, {
        listId,
        listEntryUuids,
        listElementId: elementId,
        bulkAction: 'remove',
        value: combination,
      }),
    )
    const changed = category ? changeElement(call, element, withoutCategory(element, category, now)) : element

    const columns = readColumns(changed, [...list.values()].filter(sees), readBoardSurroundings(call, listId))
    const before = findColumnOrder(database, listId, elementId)
    const left = columns.filter(ids => !isEqual(ids, combination))
    // Others may have entries in it that are hidden here.
    const known = [...list.values()].some(holdsJustThese) ? columns : [...columns, combination]
    const sortedCategoryIds = seesSomeOnly(right) ? keepUnseenColumns(before, known, left) : left
    const after = { listId, elementId, sortedCategoryIds }
    writeColumnOrder(database, after, now)
    return {
      result: { ...after, sortedCategoryIds: left },
      changes: [
        ...changes,
        ...(category ? [{ resource: 'LIST_ELEMENT', before: element, after: changed } as const] : []),
        { resource: 'CATEGORY_SORT_ORDER', before, after },
      ],
    }
  },
  { onRepeat: readShownOrder },
)

function getCategoryToArchive(call: Call, { elementData }: ListElement, id: number | undefined): Category {
  requireRight(call, listTarget(call.identifiers.listId), 'updateListElements')
  const category = elementData?.predefinedCategories?.find(each => each.id === id)
  if (!category) throw new TavrikError('NOT_ELIGIBLE', 'Only a category, or several people, can be taken from a board')
  if (isCategoryTodo(category) || isCategoryDone(category))
    throw new TavrikError('NOT_ELIGIBLE', 'Tasks are open or done by this category, so it has to stay')
  return category
}

const withoutCategory = ({ elementData }: ListElement, { uuid }: Category, now: string) => ({
  elementData: {
    ...elementData,
    predefinedCategories: elementData?.predefinedCategories?.map(category =>
      category.uuid === uuid ? { ...category, deprecated_at: now } : category,
    ),
  },
})
