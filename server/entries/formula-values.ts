/** The values of formulas, each by its entry, and in which order they can be worked out. */
import { spend } from '#shared/utils/effort'
import type { Formula } from '../elements/formulas'
import type { FormulaGroup } from './formula-groups'
import type { HeldList } from './held-lists'
import { inOrder } from './in-order'

export type Entries = (listId: number) => HeldList
export interface EntryAddress {
  listId: number
  uuid: string
}
export interface Value extends EntryAddress {
  formula: Formula
}

/**
 * Must stay the same for storing and looking up: findAffected files values under this key, and
 * findGrounds builds it again for another entry and formula.
 */
export const keyOf = ({ listId, uuid, formula }: Value) => `${listId} ${uuid} ${formula.element.uuid}`

/** Those of the values on which one rests. */
function* findGrounds(
  { members }: FormulaGroup,
  values: ReadonlyMap<string, Value>,
  { listId, uuid, formula }: Value,
  entries: Entries,
) {
  // Finds only what is in `values`. A ground that is missing there isn't being worked out now, so
  // nothing has to wait for it.
  const find = (place: EntryAddress, fields: ReadonlySet<string>) => {
    // Counted even where nothing is found, so that long rows of references use up the effort, too.
    spend(1)
    return members.flatMap(other =>
      other.element.listId === place.listId && fields.has(other.element.uuid)
        ? (values.get(keyOf({ ...place, formula: other })) ?? [])
        : [],
    )
  }
  yield* find({ listId, uuid }, formula.own)
  // With references to a and b, the values of `fields` in a, then in b. An entry that is gone or
  // refers to nothing gives none.
  for (const { reference, listId: otherId, fields } of formula.through)
    for (const other of entries(listId).get(uuid)?.[`${reference.uuid}_references`] ?? [])
      yield* find({ listId: otherId, uuid: other }, fields)
}

export interface SettledValue {
  value: Value
  /**
   * If true, `settle` evaluates the formula without its entry.
   */
  isCircular: boolean
}
/** Each behind those on which it rests. */
export function* orderValues(
  group: FormulaGroup,
  values: ReadonlyMap<string, Value>,
  entries: Entries,
): Generator<SettledValue> {
  // Here no member rests on another, so the order of the map will do.
  if (!group.isRecursive) for (const value of values.values()) yield { value, isCircular: false }
  else
    for (const { members, isCircular } of inOrder(values.values(), each => findGrounds(group, values, each, entries)))
      for (const value of members) yield { value, isCircular }
}
