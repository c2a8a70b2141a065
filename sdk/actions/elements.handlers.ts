/** The fields of a list, and the columns that they make on boards. What the server has to give ids to waits for it. */
import { isUndefined, omitBy, pick, sortBy } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { IdentifiersFor, PayloadOf } from '#contract/define'
import { elementKeys } from '#contract/elements'
import type { Category, ElementData, ListElement } from '#contract/lists'
import { narrowFieldChange, undoOfFieldChange, withOtherSettings } from '#shared/elements/change-settings'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikErrorCodes } from '#shared/errors/errors'
import { readColumns } from '#shared/queries/kanban'
import { takingBack } from '#shared/utils/merge'
import { mergeCategories } from '#shared/views/categories'
import { changeFormerMap } from '#shared/views/join-maps'
import { moveColumn, moveElement } from '#shared/views/order'
import { type AnyAction, type Data, type DataStep, defineHandlers } from '../interfaces'
import { readBoardSurroundings } from '../queries/local-lists'
import { takeElements } from '../storage/merge'
import { withWordsSeen } from './names'
import { inRow } from './rows'

type Identifiers = IdentifiersFor<'LIST_ELEMENT'>
interface OnElement {
  identifiers: Identifiers
}

const allOf = (data: Data, listId: number) => Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
const liveOf = (data: Data, listId: number) =>
  sortBy(
    allOf(data, listId).filter(({ deprecated_at }) => !deprecated_at),
    ['sortOrder'],
  )
const isHeld = (data: Data, { identifiers }: OnElement) => Boolean(data.get('LIST_ELEMENT', identifiers))
const nameOf = (data: Data, { identifiers }: OnElement) => data.get('LIST_ELEMENT', identifiers)?.name
const pathOf = ({ listId, uuid }: Identifiers) => ({ listAllId: listId, elementAllId: uuid })
const pickOut = (elements: readonly ListElement[], { uuid }: Identifiers) =>
  elements.find(element => element.uuid === uuid) ?? null

const failed = (what: string) => (data: Data, action: OnElement) => ({
  translateId: `LIST_ELEMENTS.ERRORS.${what}_ELEMENT_FAILED`,
  translateValues: { listElementName: nameOf(data, action) ?? '' },
})

/** With the others, so that entries hear of categories that bear other names now. */
function takeOne(step: DataStep, element: ListElement | null): void {
  if (element)
    takeElements(step, element.listId, [
      ...allOf(step, element.listId).filter(({ uuid }) => uuid !== element.uuid),
      element,
    ])
}
function change(
  step: DataStep,
  { identifiers, timestamp }: OnElement & { timestamp: string },
  values: (held: ListElement) => Partial<ListElement>,
): void {
  const held = step.get('LIST_ELEMENT', identifiers)
  if (held) takeOne(step, { ...held, ...values(held), updated_at: timestamp })
}

const categoryKeys = [
  'id',
  'shortId',
  'uuid',
  'name',
  'colorHex',
  'sortOrder',
  'elementId',
  'listId',
  'created_at',
  'updated_at',
  'deprecated_at',
]

/** In characters. What a large drawing was before, or thousands of labels, is not kept for an undo. */
const maxUndoLength = 200_000
const isKept = (payload: object) => JSON.stringify(payload).length <= maxUndoLength

/** What the server is told of a changed field. */
function bodyOf(payload: PayloadOf<'UPDATE_LIST_ELEMENT'>): Partial<ListElement> {
  const body = omitBy(pick(payload, elementKeys), isUndefined) as Partial<ListElement>
  const categories = body.elementData?.predefinedCategories?.map(category =>
    pick(category, categoryKeys as (keyof Category)[]),
  )
  return categories?.length ? { ...body, elementData: { ...body.elementData, predefinedCategories: categories } } : body
}

export default defineHandlers(() => ({
  CREATE_LIST_ELEMENT: {
    save: async ({ ask, identifiers, payload }) =>
      pickOut(
        await ask('POST lists/:listAllId/elements', [{ ...payload, ...identifiers }], {
          listAllId: identifiers.listId,
        }),
        identifiers,
      ),
    getErrorMessage: failed('CREATING'),
  },
  COPY_LIST_ELEMENT: {
    async save({ ask, identifiers, payload: { uuidOfElementToCopy, newElementParams, copyEntryValues } }) {
      const body = { newElementParams: { ...newElementParams, uuid: identifiers.uuid }, copyEntryValues }
      const path = pathOf({ ...identifiers, uuid: uuidOfElementToCopy })
      return pickOut(await ask('POST lists/:listAllId/elements/:elementAllId/copy', body, path), identifiers)
    },
    getErrorMessage: failed('COPYING'),
  },
  UPDATE_LIST_ELEMENT: {
    isOptimisticUpdatePossible: (data, action) =>
      isHeld(data, action) &&
      ((action.payload.elementData as ElementData | undefined)?.predefinedCategories ?? []).every(
        ({ id }) => id !== undefined,
      ),
    narrow(data, { identifiers, payload }) {
      const held = data.get('LIST_ELEMENT', identifiers)
      return held ? withWordsSeen(held, narrowFieldChange(held, payload)) : payload
    },
    optimistic: (step, action) =>
      change(step, action, held => {
        const body = bodyOf(withOtherSettings(held, action.payload))
        if (!body.elementData || typeNameOf(held) !== 'Categories') return body
        const categories = mergeCategories(
          body.elementData.predefinedCategories ?? [],
          held.elementData?.predefinedCategories ?? [],
          action.timestamp,
        )
        return { ...body, elementData: { ...body.elementData, predefinedCategories: categories } }
      }),
    getUndoAction(data, { identifiers, payload, timestamp }) {
      const held = data.get('LIST_ELEMENT', identifiers)
      const undo = held && undoOfFieldChange(held, payload, timestamp)
      return undo && isKept(undo) ? ({ action: 'UPDATE_LIST_ELEMENT', identifiers, payload: undo } as AnyAction) : null
    },
    isReplacedByLater: true,
    save: async ({ ask, identifiers, payload }) =>
      pickOut(
        await ask(
          'PUT lists/:listAllId/elements/:elementAllId',
          { ...bodyOf(payload), ...pick(payload, ['changedSettings', 'base']) },
          pathOf(identifiers),
        ),
        identifiers,
      ),
    merge: takeOne,
    getErrorMessage(data, action, { code }) {
      const name = nameOf(data, action) ?? action.payload.name ?? ''
      return code === TavrikErrorCodes.LIST_ELEMENT_DESCRIPTION_TOO_LONG.code
        ? {
            translateId: 'STORE.ERROR_MESSAGES.LIST_ELEMENT_DESCRIPTION_TOO_LONG',
            translateValues: { name, description: action.payload.description ?? '' },
          }
        : { translateId: 'STORE.ERROR_MESSAGES.UPDATE_LIST_ELEMENT_FAILED', translateValues: { name, description: '' } }
    },
  },
  UPDATE_MINDMAP: {
    isOptimisticUpdatePossible: isHeld,
    optimistic: (step, action) =>
      change(step, action, ({ elementData }) => ({
        elementData: { ...elementData, mindmapData: changeFormerMap(elementData?.mindmapData, action.payload) },
      })),
    getUndoAction(data, { identifiers, payload }) {
      const held = { mindmapData: null, ...data.get('LIST_ELEMENT', identifiers)?.elementData }
      const { mindmapData } = { ...held, ...baseOf<Partial<typeof held>>(payload).values }
      const before = takingBack(payload, { mindmapData: mindmapData as object | null })
      return isKept(before) ? { action: 'UPDATE_MINDMAP', identifiers, payload: before } : null
    },
    isReplacedByLater: true,
    save: async ({ askQuietly, identifiers, payload }) =>
      pickOut(
        await askQuietly('PUT lists/:listAllId/mind-maps/:elementAllId', payload, pathOf(identifiers)),
        identifiers,
      ),
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.UPDATE_MINDMAP_FAILED' }),
  },
  SORT_LIST_ELEMENT: {
    isOptimisticUpdatePossible: (data, { identifiers }) => allOf(data, identifiers.listId).length > 0,
    optimistic(step, { identifiers: { listId }, payload, timestamp }) {
      for (const element of moveElement(liveOf(step, listId), payload)) {
        step.set('LIST_ELEMENT', { listId, uuid: element.uuid }, { ...element, updated_at: timestamp })
      }
    },
    optimisticServerResponse: (data, { identifiers }) => liveOf(data, identifiers.listId),
    ...inRow('SORT_LIST_ELEMENT', (data, { identifiers }) => liveOf(data, identifiers.listId)),
    save: ({ askQuietly, identifiers, payload }) =>
      askQuietly('PUT lists/:listAllId/elements/sort', payload, { listAllId: identifiers.listId }),
    merge: (step, elements, { identifiers }) => takeElements(step, identifiers.listId, elements),
    getErrorMessage: () => ({ translateId: 'LIST_ELEMENTS.ERRORS.REORDERING_ELEMENT_FAILED' }),
  },
  MIGRATE_LIST_ELEMENT: {
    save: ({ ask, identifiers, payload }) =>
      ask('PUT lists/:listAllId/elements/:elementAllId/migrate', payload, pathOf(identifiers)),
    merge: (step, { elements }, { identifiers }) => takeElements(step, identifiers.listId, elements),
    getErrorMessage: (data, action) => ({
      translateId: 'STORE.ERROR_MESSAGES.UPDATE_LIST_ELEMENT_FAILED',
      translateValues: { name: nameOf(data, action) ?? '' },
    }),
  },
  DEPRECATE_LIST_ELEMENT: {
    isOptimisticUpdatePossible: isHeld,
    optimistic: (step, action) => change(step, action, () => ({ deprecated_at: action.timestamp })),
    optimisticServerResponse: (data, { identifiers }) => liveOf(data, identifiers.listId),
    getUndoAction: (_, { identifiers }) => ({
      action: 'RESTORE_LIST_ELEMENT',
      identifiers,
      payload: takingBack({}, {}),
    }),
    save: ({ ask, identifiers, payload }) =>
      ask('DELETE lists/:listAllId/elements/:elementAllId', { ...pathOf(identifiers), ...payload }),
    merge: (step, elements, { identifiers }) => takeElements(step, identifiers.listId, elements),
    getErrorMessage: failed('DELETING'),
  },
  RESTORE_LIST_ELEMENT: {
    isOptimisticUpdatePossible: isHeld,
    optimistic: (step, action) => change(step, action, () => ({ deprecated_at: null })),
    getUndoAction: (_, { identifiers }) => ({
      action: 'DEPRECATE_LIST_ELEMENT',
      identifiers,
      payload: takingBack({}, {}),
    }),
    save: ({ ask, identifiers, payload }) =>
      ask('PUT lists/:listAllId/elements/:elementAllId/restore', { ...pathOf(identifiers), ...payload }),
    getErrorMessage: failed('RESTORING'),
  },
  DELETE_LIST_ELEMENT: {
    isOptimisticUpdatePossible: isHeld,
    optimistic: (step, { identifiers }) => step.set('LIST_ELEMENT', identifiers, null),
    async save({ ask, identifiers }) {
      await ask('DELETE lists/:listAllId/deprecated-elements/:elementAllId', pathOf(identifiers))
      return null
    },
    merge: (step, _, { identifiers }) => step.set('LIST_ELEMENT', identifiers, null),
    getErrorMessage: failed('DELETE'),
  },

  SORT_CATEGORIES: {
    isOptimisticUpdatePossible: (data, { identifiers }) => Boolean(findColumns(data, identifiers)),
    optimistic(step, { identifiers, payload }) {
      const columns = findColumns(step, identifiers)
      if (columns)
        step.set('CATEGORY_SORT_ORDER', identifiers, {
          ...identifiers,
          sortedCategoryIds: moveColumn(columns, payload),
        })
    },
    ...inRow('SORT_CATEGORIES', (data, { identifiers }) => {
      const element = allOf(data, identifiers.listId).find(({ id }) => id === identifiers.elementId)
      const nameOf = (ids: readonly number[]) =>
        element?.elementData?.predefinedCategories
          ?.flatMap(({ id = 0, name }) => (ids.includes(id) ? name : []))
          .join(', ')
      return (findColumns(data, identifiers) ?? []).map(ids => ({ id: ids, name: nameOf(ids) || element?.name }))
    }),
    async save({ ask, identifiers, payload }) {
      const path = { listAllId: identifiers.listId, elementAllId: identifiers.elementId }
      return {
        ...identifiers,
        sortedCategoryIds: await ask('PUT lists/:listAllId/elements/:elementAllId/kanbanSort', payload, path),
      }
    },
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.SORT_CATEGORIES_FAILED' }),
  },
  DELETE_CATEGORIES_COMBINATION: {
    save: async ({ ask, identifiers, payload: { combination } }) => ({
      ...identifiers,
      sortedCategoryIds: await ask('DELETE lists/:listAllId/elements/:elementAllId/categories-sort-order-combination', {
        listAllId: identifiers.listId,
        elementAllId: identifiers.elementId,
        combination,
      }),
    }),
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.DELETE_CATEGORIES_COMBINATION_FAILED' }),
  },
}))

/** Of a list that is not kept here, they are known from the last board that the server sent. */
function findColumns(data: Data, { listId, elementId }: IdentifiersFor<'CATEGORY_SORT_ORDER'>): number[][] | undefined {
  if (!data.get('LIST_SYNCHRONIZATION', { listId })?.wasSynchronizedAtLeastOnce)
    return data.get('CATEGORY_SORT_ORDER', { listId, elementId })?.sortedCategoryIds
  const element = allOf(data, listId).find(({ id }) => id === elementId)
  return (
    element &&
    readColumns(element, data.get('LIST_ENTRIES', { listId })?.values() ?? [], readBoardSurroundings(data, listId))
  )
}
