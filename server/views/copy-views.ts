/**
 * What a copy of a list or workspace takes along of views, filters and column orders. It speaks of the copy's own
 * fields and lists.
 */
import { isPlainObject, mapKeys, pick } from 'es-toolkit'
import { filterKeys } from '#contract/filters'
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { mapNodeSettings } from '#shared/views/map-nodes'
import type { Change } from '../action'
import { readColumnOrders, writeColumnOrder } from '../elements/column-orders'
import type { WriteContext } from '../rights/rights'
import { at, findSeen, listFilters, listViews, put, workspaceViews } from './shelves'

interface Translation {
  /** Uuids and short ids, wherever they stand: also as keys, and in the names of values. */
  texts: ReadonlyMap<string, string>
  /** A number says nothing of what it means: the key under which it stands does. */
  numbers: readonly (readonly [key: RegExp, ids: ReadonlyMap<number, number>])[]
}

function translate<T>(value: T, translation: Translation, key = ''): T {
  const { texts, numbers } = translation
  const inText = (text: string) =>
    texts.get(text) ?? text.replace(/^[\da-f-]{36}(?=_)/i, uuid => texts.get(uuid) ?? uuid)
  if (typeof value === 'string') return inText(value) as T
  if (typeof value === 'number') return (numbers.find(([pattern]) => pattern.test(key))?.[1].get(value) ?? value) as T
  if (Array.isArray(value)) return value.map(inner => translate(inner, translation, key)) as T
  if (!isPlainObject(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [inText(name), translate(inner, translation, name)]),
  ) as T
}

const viewKeys = ['type', 'name', 'description', 'isPublic', 'sortOrder'] as const

interface ListCopy {
  sourceListId: number
  targetListId: number
  elements: readonly (readonly [original: ListElement, copy: ListElement])[]
  categoryIds: ReadonlyMap<number, number>
  /** Absent where the copy has no entries. */
  uuidOfCopy?(original: string): string
}

/** Those that the caller sees. Asks for no right. */
export function copyViewsOfList(
  writing: WriteContext,
  { sourceListId, targetListId, elements, categoryIds, uuidOfCopy = uuid => uuid }: ListCopy,
): Change[] {
  const elementIds = new Map(elements.map(([original, copy]) => [original.id, copy.id]))
  const filterIds = new Map<number, number>()
  const translation: Translation = {
    texts: new Map(
      elements.flatMap(([original, copy]) =>
        (['uuid', 'shortId'] as const).map(key => [original[key] as string, copy[key] as string]),
      ),
    ),
    numbers: [
      [/element(Id|Ids|IdX|IdY|Order)$/i, elementIds],
      [/categor(ies|yIds?)$/i, categoryIds],
      [/^filterId$/, filterIds],
      [/^listId$/, new Map([[sourceListId, targetListId]])],
    ],
  }

  /** The nodes of a mind map stand where those of the original do. */
  const nodesOf = (settings: Record<string, unknown>) =>
    Object.fromEntries(
      mapNodeSettings.flatMap(name => {
        const nodes = settings[name]
        return isPlainObject(nodes) ? [[name, mapKeys(nodes as object, (_, uuid) => uuidOfCopy(uuid))]] : []
      }),
    )
  const filters = findSeen(writing, at(listFilters, sourceListId)).flatMap(filter => {
    const values = {
      ...pick(filter, filterKeys),
      uuid: createUUID(),
      filterTree: translate(filter.filterTree, translation),
    }
    const { result, changes } = put(writing, at(listFilters, targetListId), values)
    filterIds.set(filter.id as number, result.id as number)
    return changes
  })
  const views = findSeen(writing, at(listViews, sourceListId)).flatMap(
    view =>
      put(writing, at(listViews, targetListId), {
        ...pick(view, viewKeys),
        uuid: createUUID(),
        settings: { ...translate(view.settings, translation), ...nodesOf(view.settings) },
      }).changes,
  )
  for (const { elementId, sortedCategoryIds } of readColumnOrders(writing.database, sourceListId)) {
    const copy = elements.find(([original]) => original.id === elementId)?.[1]
    if (!copy) continue
    const columns =
      typeNameOf(copy) === 'Categories' ? translate(sortedCategoryIds, translation, 'categories') : sortedCategoryIds
    writeColumnOrder(
      writing.database,
      { listId: targetListId, elementId: copy.id, sortedCategoryIds: columns },
      writing.now,
    )
  }
  return [...filters, ...views]
}

interface WorkspaceCopy {
  sourceWorkspaceId: number
  targetWorkspaceId: number
  listIds: ReadonlyMap<number, number>
}

export function copyViewsOfWorkspace(
  writing: WriteContext,
  { sourceWorkspaceId, targetWorkspaceId, listIds }: WorkspaceCopy,
): Change[] {
  const translation: Translation = {
    texts: new Map(),
    numbers: [
      [/^listIds?$/, listIds],
      [/^workspaceIds?$/, new Map([[sourceWorkspaceId, targetWorkspaceId]])],
    ],
  }
  return findSeen(writing, at(workspaceViews, sourceWorkspaceId)).flatMap(view => {
    const values = { ...pick(view, viewKeys), uuid: createUUID(), settings: translate(view.settings, translation) }
    return put(writing, at(workspaceViews, targetWorkspaceId), values).changes
  })
}
