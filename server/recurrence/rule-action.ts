/** What all changes of rules have in common: they are changes of entries, and answer with the rule and with these. */
import type { ChangedRule } from '#contract/recurrence'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { type ActionCall, defineAction, type ResourceChange } from '../action'
import { Work } from '../entries/entry-action'
import { changeEntries } from '../entries/step'
import { getVisibleList, type VisibleList } from '../entries/visible-list'
import { permits, type ReadContext, type WriteContext } from '../rights/rights'
import { recurrenceRules, type StoredRule, showRule, templateOf } from './rules'

/** Archived ones too. */
export function getSeenRule(
  from: ReadContext,
  listId: number,
  id: number,
): { stored: StoredRule; shown: RecurrenceRule } {
  const sight = getVisibleList(from, listId)
  const [stored] = recurrenceRules.findAll(from.database, 'id = ? AND listId = ?', id, listId)
  const shown = stored && showRule(sight, stored)
  if (!stored || !shown) throw new TavrikError('NOT_FOUND')
  return { stored, shown }
}

export function requirePermission({ right }: VisibleList, permission: Permission): void {
  if (!permits(right, permission)) throw new TavrikError('FORBIDDEN')
}

export function workOnRule(
  writing: WriteContext,
  listId: number,
  before: StoredRule | undefined,
  run: (work: Work) => StoredRule,
) {
  // Whoever lets the next one come has not written what it says.
  const caller = { ...writing.caller, ...(before && { wordsOf: templateOf(before) }) }
  const { result, changes } = changeEntries({ ...writing, caller }, step => {
    const work = new Work(writing, step, listId)
    const after = run(work)
    return { after, rule: showRule(work.sight, after), entries: work.changedHere() }
  })
  const { after, rule, entries } = result
  const ofRule: ResourceChange[] = after === before ? [] : [{ resource: 'RECURRENCE_RULE', before, after }]
  return { result: { rule, entries } as ChangedRule, changes: [...ofRule, ...changes] }
}

type Name =
  | 'CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE'
  | 'CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE'
  | 'DEPRECATE_RECURRENCE_RULE_OCCURRENCE'
  | 'DEPRECATE_RECURRENCE_RULE'

/** `run` answers with what becomes of the rule, if anything. */
export function defineRuleAction<N extends Name>(
  name: N,
  run: (work: Work, rule: StoredRule, call: ActionCall<N>) => Partial<StoredRule> | undefined,
) {
  const getRule = (call: ActionCall<Name>) => getSeenRule(call, call.identifiers.listId, call.identifiers.id)
  return defineAction<Name>(
    name,
    call => {
      const { stored } = getRule(call)
      return workOnRule(call, stored.listId, stored, work => {
        requirePermission(work.sight, neededRights[name])
        const values = run(work, stored, call as unknown as ActionCall<N>)
        return values ? recurrenceRules.change(call.database, stored.id, { ...values, updated_at: call.now }) : stored
      })
    },
    // Of the entries that changed everybody has been told.
    { onRepeat: call => ({ rule: getRule(call).shown, entries: [] }) },
  )
}
