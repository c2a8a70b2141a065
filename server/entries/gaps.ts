import { findFormulaGap } from '#shared/expressions/gaps'
import type { ResourceChange } from '../action'
import { changeRecord } from '../lists/records'
import type { WriteContext } from '../rights/rights'
import { readFormulaGroups, whyUnknown } from './formula-groups'
import { findWaiting } from './waiting-formulas'

export const settingNothingOff = (change: ResourceChange): ResourceChange =>
  change.resource === 'LIST_ENTRY' ? { ...change, setsNothingOff: true } : change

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
