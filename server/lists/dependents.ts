import type { Dependents } from '#contract/dependents'
import { getListIdsOfSteps } from '#shared/automations/steps'
import { seesElement } from '#shared/lists/sees-element'
import { findAllSeen } from '../automations/automations'
import { isStopped } from '../automations/runs'
import { type Formula, findGap } from '../elements/formulas'
import { type FormulaGroup, readFormulaGroups } from '../entries/formula-groups'
import { findRight, listTarget, type ReadContext } from '../rights/rights'
import { getRecord } from './records'

/** What rests on lists that are to be archived, deleted or copied, as far as whoever asks sees it. */
export function findDependents(from: ReadContext, listIds: readonly number[]): Dependents {
  const { database } = from
  const seen = new Set(listIds.filter(id => findRight(from, listTarget(id), { evenIfArchived: true })))
  const isSeen = ({ element }: Formula) => {
    const right = findRight(from, listTarget(element.listId), { evenIfArchived: true })
    return right !== undefined && seesElement(right, element)
  }
  const name = ({ element }: Formula) => `${getRecord(database, 'lists', element.listId).name} / ${element.name}`

  const groups = readFormulaGroups(database, listIds)
  const resting = new Set<FormulaGroup>()
  for (const group of groups)
    if (
      group.grounds.some(ground => resting.has(ground)) ||
      group.members.some(({ through }) => through.some(({ listId }) => seen.has(listId)))
    )
      resting.add(group)
  const formulas = groups.flatMap(({ members }) => members)
  const isOwn = ({ element }: Formula) => seen.has(element.listId)
  const isHidden = (formula: Formula) => findGap(database, formula, from) === 'noRight'
  return {
    totals: [...resting].flatMap(({ members }) => members.filter(each => !isOwn(each) && isSeen(each)).map(name)),
    unreadable: formulas.filter(each => isOwn(each) && isSeen(each) && isHidden(each)).map(name),
    automations: findAllSeen(from)
      .filter(rule => !isStopped(rule) && getListIdsOfSteps(rule).some(id => seen.has(id)))
      .map(rule => rule.name),
  }
}
