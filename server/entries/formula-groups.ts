/** In which order formulas are worked out, and which of them can't be. */
import { uniq } from 'es-toolkit'
import type { FormulaGap } from '#shared/expressions/gaps'
import { remembered } from '../core/remembered'
import { type Formula, findBoundLists, findGap, readFormulas, readFormulasOf } from '../elements/formulas'
import type { Database } from '../runtime'
import { inOrder } from './in-order'

/** Mostly one. Several, where their values rest on each other from entry to entry. */
export interface FormulaGroup {
  readonly members: readonly Formula[]
  readonly isRecursive: boolean
  /** Those on which it rests, all of them before it. */
  readonly grounds: readonly FormulaGroup[]
}

/** Of the lists that are bound to each other, by the first of them. */
const readGroups = remembered(['elements'], (database, firstListId: number): readonly FormulaGroup[] => {
  const all = readFormulas(database, [firstListId])
  const findGrounds = ({ element, own, through }: Formula): Formula[] =>
    [{ listId: element.listId, fields: own }, ...through].flatMap(({ listId, fields }) =>
      readFormulasOf(database, listId).filter(other => fields.has(other.element.uuid)),
    )
  const groupOf = new Map<Formula, FormulaGroup>()
  const groups: FormulaGroup[] = []
  // Texts take longest, and numbers seldom rest on them: whatever has to wait, sums come first.
  const isText = ({ expression }: Formula) => (expression as { type?: string }).type === 'textfield-element-value'
  const textsLast = [...all.filter(each => !isText(each)), ...all.filter(isText)]
  for (const { members, isCircular } of inOrder(textsLast, formula => findGrounds(formula).values())) {
    const grounds = new Set(members.flatMap(member => findGrounds(member).flatMap(each => groupOf.get(each) ?? [])))
    const group = { members, isRecursive: isCircular, grounds: [...grounds] }
    for (const member of members) groupOf.set(member, group)
    groups.push(group)
  }
  return groups
})
/** With all on which the formulas of these lists rest, and all that rest on them. */
export const readFormulaGroups = (database: Database, listIds: Iterable<number>): readonly FormulaGroup[] =>
  uniq(Array.from(listIds, listId => findBoundLists(database, listId)[0] as number)).flatMap(first =>
    readGroups(database, first),
  )
export const listIdsOf = ({ members }: Pick<FormulaGroup, 'members'>): number[] =>
  members.map(({ element }) => element.listId)

/** All on which the answer rests. */
const rightsTables = [
  'elements',
  'lists',
  'workspaces',
  'organizations',
  'accesses',
  'groupUsers',
  'subgroups',
  'users',
]
const findGapOfGroup = remembered(rightsTables, (database, group: FormulaGroup): { gap: FormulaGap | undefined } => {
  for (const member of group.members) {
    const gap = findGap(database, member)
    if (gap) return { gap }
  }
  // What rests on something unknown is unknown itself.
  return { gap: group.grounds.map(ground => whyUnknown(database, ground)).find(Boolean) }
})
/** Why the values of these formulas are not known, if they aren't. */
export const whyUnknown = (database: Database, group: FormulaGroup): FormulaGap | undefined =>
  findGapOfGroup(database, group).gap
