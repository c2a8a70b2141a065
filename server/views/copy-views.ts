/**
 * What a copy of a list or workspace takes along of views, filters and column orders. It speaks of the copy's own
 * fields, lists and entries.
 */
import { omit, pick, pickBy } from 'es-toolkit'
import { filterKeys } from '#contract/filters'
import { typeNameOf } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { mapNodeSettings } from '#shared/views/map-nodes'
import type { ResourceChange } from '../action'
import type { CopiedFolder, CopiedList, CopyingCall } from '../belongings/define-belongings'
import { inFilterTree, inListView, inWorkspaceView, translateIds } from '../belongings/ids-in-settings'
import type { Translation } from '../belongings/translation'
import { readColumnOrders, writeColumnOrder } from '../elements/column-orders'
import { copyHolds } from '../files/holds'
import type { WriteContext } from '../rights/rights'
import { at, findSeen, listFilters, listViews, put, workspaceViews } from './shelves'

const viewKeys = ['type', 'name', 'description', 'isPublic', 'sortOrder'] as const

/** The nodes of a mind map stand where those of the original do, as far as these were copied. */
function withoutForeignNodes(settings: Record<string, unknown>, translation: Translation): Record<string, unknown> {
  const nodes = mapNodeSettings.filter(name => settings[name])
  const own = nodes.map(name => [name, pickBy(settings[name] as object, (_, uuid) => translation.has(uuid))])
  // Groups that are folded are named by what their entries hold.
  return { ...omit(settings, ['collapsedGroupKeys']), ...Object.fromEntries(own) }
}

/** Those that the caller sees. Asks for no right. */
export function copyViewsOfList(writing: WriteContext, copied: CopiedList): ResourceChange[] {
  const { sourceListId, targetListId, elements, translation } = copied
  const filters = findSeen(writing, at(listFilters, sourceListId)).flatMap(filter => {
    const { result, changes } = put(writing, at(listFilters, targetListId), {
      ...pick(filter, filterKeys),
      uuid: translation.make(filter.uuid),
      filterTree: translation.apply(inFilterTree(filter.filterTree, translation) as typeof filter.filterTree),
    })
    translation.add('filter', filter, result)
    return changes
  })
  const views = findSeen(writing, at(listViews, sourceListId)).flatMap(view => {
    const settings = translateIds(withoutForeignNodes(view.settings, translation), inListView(view.type), translation)
    const { result, changes } = put(writing, at(listViews, targetListId), {
      ...pick(view, viewKeys),
      uuid: translation.make(view.uuid),
      settings: translation.apply(settings),
    })
    translation.add('view', view, result)
    copyHolds(writing.database, { holder: 'listViews', holderId: view.id as number }, result.id as number, {
      listId: targetListId,
    })
    return changes
  })
  for (const { elementId, sortedCategoryIds } of readColumnOrders(writing.database, sourceListId)) {
    const copy = elements.find(([original]) => original.id === elementId)?.[1]
    if (!copy) continue
    const columns =
      typeNameOf(copy) === 'Categories' ? translateIds(sortedCategoryIds, 'category', translation) : sortedCategoryIds
    writeColumnOrder(
      writing.database,
      { listId: targetListId, elementId: copy.id, sortedCategoryIds: columns },
      writing.now,
    )
  }
  return [...filters, ...views]
}

export function copyViewsOfWorkspace(
  writing: CopyingCall,
  { sourceWorkspaceId, targetWorkspaceId, translation }: CopiedFolder,
): ResourceChange[] {
  return findSeen(writing, at(workspaceViews, sourceWorkspaceId)).flatMap(view => {
    const settings = translation.apply(translateIds(view.settings, inWorkspaceView(view.type), translation))
    const values = { ...pick(view, viewKeys), uuid: createUUID(), settings }
    const { result, changes } = put(writing, at(workspaceViews, targetWorkspaceId), values)
    translation.add('view', view, result)
    copyHolds(writing.database, { holder: 'workspaceViews', holderId: view.id as number }, result.id as number, {
      workspaceId: targetWorkspaceId,
    })
    return changes
  })
}
