import { isEqual, mapValues, partition } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { changeValuesOfEntries, keyOfBulk } from '#shared/entries/bulk'
import { readRules, toValue } from '#shared/entries/rules'
import { pickFieldValues } from '#shared/entries/values'
import { TavrikError } from '#shared/errors/errors'
import type { ActionCall } from '../../action'
import type { ReadContext } from '../../rights/rights'
import { defineEntryAction, divideSelection, type SelectionPayload, type Work } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'
import { findReplacedValues } from '../replaced-values'

/**
 * Live ones, and those that were when the user named them: as with a change of one, it is saved in the archived entry. Who
 * says until when they knew the list names no others.
 */
const isMeant = ({ deprecated_at }: ListEntry, { selectAll, filter, ...given }: SelectionPayload): boolean =>
  !deprecated_at || (!selectAll && !filter && baseOf(given).until !== undefined)

/** By the uuid of the entry, as it came. */
function findSeenByUndo({ sight }: Work, call: ActionCall<'BULK_ACTION_LIST_ENTRIES'>, element: ListElement): object {
  const key = keyOfBulk(element)
  const { values, ...base } = baseOf(call.payload)
  const written = toValue(key, call.payload.value as never)
  return mapValues(values as Record<string, unknown>, (value, uuid) => {
    const entry = sight.list.get(uuid)
    const seen = { ...base, values: toValue(key, value as never) }
    return entry ? seenBeforeColleagues(call, sight.elementsByUuid, entry, seen, written)[key] : value
  })
}

/** Notes which entries hold what the user has not seen. Answers, once they are changed, with what each of them lost. */
function watchReplaced(work: Work, call: ReadContext, element: ListElement, uuids: readonly string[], seen: object) {
  const key = keyOfBulk(element)
  const known = new Map<string, unknown>(Object.entries(seen))
  const others = uuids.flatMap(uuid => {
    const before = work.sight.list.get(uuid)
    const held = before?.[key]
    return held == null || isEqual(held, []) || isEqual(held, known.get(uuid)) ? [] : [before as ListEntry]
  })
  return (): ReadonlyMap<string, Partial<ListEntry>> => {
    const { elementsByUuid, list, show } = work.sight
    const rules = readRules(work.step, list.listId)
    return new Map(
      others.flatMap(before => {
        const { uuid } = before
        const began = toValue(key, (known.get(uuid) ?? null) as null)
        const change = { before: show(before), after: work.show(uuid), seen: began, elementsByUuid }
        const replaced = findReplacedValues(call, rules, change)
        return replaced ? [[uuid, replaced] as const] : []
      }),
    )
  }
}

export default defineEntryAction(
  'BULK_ACTION_LIST_ENTRIES',
  (work, call) => {
    const { payload } = call
    const { listId } = call.identifiers
    const { listElementId, bulkAction, value, replaceWith, selectAll = false, returnLimit = 100 } = payload
    const { values, undoes } = baseOf(payload)
    const element = work.sight.elements.find(({ id }) => id === listElementId)
    if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
    const listEntryUuids = work.select(payload, selectAll, entry => isMeant(entry, payload))
    const seen = undoes && values ? findSeenByUndo(work, call, element) : values
    const isWatched = bulkAction === 'set' && !undoes && seen
    const findReplaced = isWatched ? watchReplaced(work, call, element, listEntryUuids, seen) : undefined
    const changed = changeValuesOfEntries(work.step, {
      listId,
      listEntryUuids,
      listElementId,
      bulkAction,
      value,
      replaceWith,
      base: { undoes, values: seen },
    })
    // What came from outside was joined with what was there, so it is looked at now.
    for (const entry of changed) work.values(pickFieldValues([element], entry))
    const replaced = findReplaced?.()
    // First, so that the limit leaves out none of those.
    const isTold = ({ uuid, deprecated_at }: ListEntry) => Boolean(deprecated_at || replaced?.has(uuid))
    const inOrder = partition(changed, isTold).flat()
    return inOrder.slice(0, returnLimit).map(({ uuid }) => {
      const replacedValues = replaced?.get(uuid)
      return { ...work.show(uuid), ...(replacedValues && { replacedValues }) }
    })
  },
  { divide: divideSelection('selectAll', isMeant) },
)
