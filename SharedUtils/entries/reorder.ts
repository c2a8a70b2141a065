/** Moves an entry in the order made by hand and, on a board, into another column and row at the same time. */
import type { PayloadOf } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import { TavrikError } from '../errors'
import type { EntryStep } from './data'
import { getEntry, type ListRules, readRules, typeNameOf } from './rules'
import { makeOrderAt } from './sort-order'
import { changeValues } from './update'

type Move = PayloadOf<'REORDER_LIST_ENTRY'>

function valueKeyOf({ elements }: ListRules, elementId: number) {
  const element = elements.find(({ id }) => id === elementId)
  if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const type = typeNameOf(element)
  if (type === 'Categories') return `${element.uuid}_categories` as const
  if (type === 'Persons') return `${element.uuid}_persons` as const
  throw new TavrikError('API_VALIDATION_FAILED', `Field type not supported. ${element.elementcategory}`)
}

export function reorderEntry(step: EntryStep, { listId, uuid, ...move }: { listId: number; uuid: string } & Move): ListEntry {
  const rules = readRules(step, listId)
  const entry = getEntry(step, listId, uuid)
  const values: EntryValues = {}
  if (move.elementIdX != null) values[valueKeyOf(rules, move.elementIdX)] = move.valuesX as number[]
  if (move.elementIdY != null) values[valueKeyOf(rules, move.elementIdY)] = move.valuesY as number[]
  changeValues(step, rules, entry, values, { sortOrder: makeOrderAt(step, listId, uuid, move) })
  return getEntry(step, listId, uuid)
}
