import { findFormulaGap, isUnknown } from '#shared/expressions/gaps'
import type { ResourceChange } from '../action'
import { changeRecord } from '../lists/records'
import type { WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { readFormulaGroups, whyUnknown } from './formula-groups'
import { findWaiting } from './waiting-formulas'

export const settingNothingOff = (change: ResourceChange): ResourceChange =>
  change.resource === 'LIST_ENTRY' ? { ...change, setsNothingOff: true } : change

/**
 * Lists in which the values of a formula have just become known, or unknown: in all entries, also in those that refer to
 * nothing.
 */
export const findTurned = (database: Database, listIds: readonly number[]): number[] =>
  readFormulaGroups(database, listIds).flatMap(group => {
    const areUnknown = whyUnknown(database, group) !== undefined
    return group.members.flatMap(({ element }) => (isUnknown(element) === areUnknown ? [] : element.listId))
  })

/** Fields say why their values are missing, or are those of before. */
export function followGaps(
  { database, now }: Pick<WriteContext, 'database' | 'now'>,
  listIds: readonly number[],
): ResourceChange[] {
  return readFormulaGroups(database, listIds).flatMap(group => {
    const waiting = findWaiting(database, group)
    const pending = waiting?.isDeferred ? (waiting.restsUntil ? 'tooHeavy' : 'waiting') : undefined
    const gap = whyUnknown(database, group) ?? pending
    return group.members.flatMap(({ element: before }): ResourceChange[] => {
      if (findFormulaGap(before) === gap) return []
      const formulaData = { ...before.formulaData, gap }
      const after = changeRecord(database, 'elements', before.id, { formulaData, updated_at: now })
      return [{ resource: 'LIST_ELEMENT', before, after }]
    })
  })
}
