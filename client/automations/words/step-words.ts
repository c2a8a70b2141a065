/**
 * Automations in words. Each step has two: a short one for the line that describes the whole automation, and a full
 * sentence for the editor, in which names are isolated for `withStrong`.
 */
import { getLocale, joinNames, nameInSentence, peek, type Scope, text } from '#client/core'
import type { Automation, AutomationAction, AutomationTrigger, Expression } from '#contract/automations'
import type { List } from '#contract/lists'
import type { ExpressionContext } from '#shared/automations/build'
import { getListIdFromStep } from '#shared/automations/steps'
import type { AutomationActionType, AutomationTriggerType } from '#shared/constants/data-model/expressions'
import { constantOf } from '#shared/expressions/nodes'
import { type FilterTree, isFilterEmpty } from '#shared/filters/filter-tree'
import { type FieldsOf, followFields } from './fields-of'
import { isolate } from './strong'

/** The kinds of steps, in the order in which they are offered. */
export const triggerKinds = [
  { id: 'created-entry-trigger', name: 'CREATED', iconClassNames: 'ti ti-created' },
  { id: 'matched-entry-trigger', name: 'MATCHED', iconClassNames: 'ti ti-filter' },
  { id: 'updated-entry-trigger', name: 'UPDATED', iconClassNames: 'ti ti-edit' },
] as const satisfies readonly { id: AutomationTriggerType; name: string; iconClassNames: string }[]
export const actionKinds = [
  { id: 'create-entry-action', name: 'CREATE', iconClassNames: 'ti ti-circle-plus' },
  { id: 'update-entry-action', name: 'UPDATE', iconClassNames: 'ti ti-edit' },
  { id: 'create-entry-comment-action', name: 'COMMENT', iconClassNames: 'ti ti-comments' },
  { id: 'deprecate-entry-action', name: 'ARCHIVE', iconClassNames: 'ti ti-archive' },
] as const satisfies readonly { id: AutomationActionType; name: string; iconClassNames: string }[]

export const kindOfTrigger = (trigger: Pick<AutomationTrigger, 'type'>) =>
  triggerKinds.find(({ id }) => id === trigger.type)
export const kindOfAction = (action: Pick<AutomationAction, 'type'>) => actionKinds.find(({ id }) => id === action.type)

const capitalized = (sentence: string) => sentence.charAt(0).toLocaleUpperCase(getLocale()) + sentence.slice(1)
const sayNames = (names: readonly string[]) => (names.length ? new Intl.ListFormat(getLocale()).format(names) : 'none')

export type StepWords = ReturnType<typeof makeStepWords>

export function makeStepWords(scope: Scope, fieldsOf: FieldsOf = followFields(scope)) {
  const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { getTranslateValues } = scope.service('AppRules')
  const stringify = scope.service('stringifyFilterTree')
  const findList = (id: number | undefined): List | undefined => allListsById$.getValue()[id ?? Number.NaN]

  /** The words of a list that every sentence may use. */
  function wordsOf(list: List | undefined) {
    const entry = nameInSentence(list)
    const { entryType } = getTranslateValues({ list })
    const vowel = /^[aeiou]/i.test(entry) ? 'yes' : 'no'
    return { entry, anEntry: text('AUTOMATIONS.AN_ENTRY', { entryType, entry, vowel }) }
  }

  function getTriggerTitle(trigger: AutomationTrigger, how: 'SAID' | 'STEP' = 'STEP'): string {
    const kind = kindOfTrigger(trigger)
    if (!kind) return text('AUTOMATIONS.INCOMPLETE')
    const listId = getListIdFromStep(trigger)
    const list = findList(listId)
    const watched = (constantOf(trigger.inputs?.elementUUIDs) ?? []) as readonly string[]
    const fields = watched.length ? (fieldsOf(listId) ?? []).filter(({ uuid }) => watched.includes(uuid)) : []
    return capitalized(
      text(`AUTOMATIONS.${how}.${kind.name}`, {
        ...wordsOf(list),
        list: isolate(list?.name ?? text('ERRORS.NOT_FOUND.NAME')),
        fields: sayNames(fields.map(({ name }) => isolate(name))),
      }),
    )
  }

  /** The fields that an action sets, by their names as they are now; undefined for those that are gone. */
  function namesOfValues({ inputs }: AutomationAction, listId: number | undefined): (string | undefined)[] {
    const pairs = (inputs?.entryPrototype?.elementValues ?? []) as readonly { elementUUID: unknown }[]
    const fields = fieldsOf(listId)
    return fields ? pairs.map(pair => fields.find(({ uuid }) => uuid === constantOf(pair.elementUUID))?.name) : []
  }
  function whichEntry(node: Expression | null | undefined, { automation }: ExpressionContext): string {
    if (node?.type === 'automation-trigger-entry') return 'trigger'
    if (node?.type === 'entry-identifiers') return 'fixed'
    const action = automation.actions?.find(({ uuid }) => uuid === constantOf(node?.actionUUID))
    if (!action) return 'none'
    return action.type === 'create-entry-action' ? 'created' : 'updated'
  }

  function getActionTitle(action: AutomationAction, context: ExpressionContext, how: 'SAID' | 'STEP' = 'STEP'): string {
    const kind = kindOfAction(action)
    if (!kind) return text('AUTOMATIONS.INCOMPLETE')
    const listId = getListIdFromStep(action, context.automation)
    const words = wordsOf(findList(listId))
    const names = namesOfValues(action, listId).filter(name => name !== undefined)
    const which = whichEntry(action.inputs?.entryIdentifiers, context)
    const title = text(`AUTOMATIONS.${how}.${kind.name}`, {
      ...words,
      theEntry: text('AUTOMATIONS.THE_ENTRY', { ...words, which }),
      fields: sayNames(how === 'STEP' ? names.map(isolate) : names),
    })
    return how === 'STEP' ? capitalized(title) : title
  }

  const getListContextForStep = (
    step: AutomationTrigger | AutomationAction,
    { automation }: Partial<ExpressionContext> = {},
  ): string => findList(getListIdFromStep(step, automation))?.name ?? ''

  return {
    fieldsOf,
    findList,
    getTriggerTitle,
    getActionTitle,
    getListContextForStep,
    setsMissingFields: (action: AutomationAction, { automation }: ExpressionContext): boolean =>
      namesOfValues(action, getListIdFromStep(action, automation)).includes(undefined),

    /** As its author wrote it, else what it does. */
    getAutomationDescription(automation: Partial<Automation> | null | undefined): string | undefined {
      if (!automation) return undefined
      if (automation.description) return automation.description
      const { trigger, actions = [] } = automation
      if (!trigger) return undefined
      const context = { automation: automation as ExpressionContext['automation'] }
      return joinNames([
        getTriggerTitle(trigger, 'SAID'),
        ...actions.map(action => getActionTitle(action, context, 'SAID')),
      ])
    },

    /** The conditions of a trigger, or its list. Undefined while the fields are on their way. */
    async getTriggerSummary(trigger: AutomationTrigger): Promise<string | undefined> {
      const listId = getListIdFromStep(trigger)
      if (trigger.type !== 'matched-entry-trigger') return getListContextForStep(trigger)
      const list = peek(allListsById$)[listId ?? Number.NaN]
      if (!list || listId === undefined) return undefined
      const [from, to] = [trigger.inputs.fromFilter, trigger.inputs.toFilter].map(node => {
        const tree = constantOf(node) as FilterTree | undefined
        return tree && !isFilterEmpty(tree) ? tree : undefined
      })
      const key = 'AUTOMATION_TRIGGER_MATCHED_ENTRY'
      const any = text('AUTOMATION_FILTER_ANY')
      if (!from && !to) return text(`${key}_FROM_FILTER_TO_FILTER_SERIALIZATION`, { fromFilter: any, toFilter: any })
      const elements = await scope.service('TavrikStore').elements({ listId }).load()
      const say = async (filterTree: FilterTree | undefined) =>
        filterTree ? stringify({ filterTree, elements, list }) : any
      const [fromFilter, toFilter] = await Promise.all([say(from), say(to)])
      const values = { fromFilter, toFilter }
      if (!from) return text(`${key}_TO_FILTER_SERIALIZATION`, values)
      return text(to ? `${key}_FROM_FILTER_TO_FILTER_SERIALIZATION` : `${key}_FROM_FILTER_SERIALIZATION`, values)
    },
  }
}
