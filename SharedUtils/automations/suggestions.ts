/**
 * Ready-made rules that fit the fields of a task list or a project. Each is complete: it can be saved as it is offered.
 * A list without the fields that a rule needs is not offered that rule.
 */
import type { AutomationAction, AutomationTrigger, Expression } from '#contract/automations'
import type { Category, List, ListElement } from '#contract/lists'
import { dateTimeFilterModi, filterTermModi } from '../constants/data-model/filters'
import {
  buildAddDurationToDateElementValueExpression,
  buildAutomationTriggerEntryExpression,
  buildCategoriesElementValueExpression,
  buildEntryElementValueExpression,
  buildEntryPrototypeElementValue,
  buildEntryPrototypeExpression,
  buildFormatTextElementValueExpression,
  buildPersonsElementValueExpression,
  buildTemplateExpression,
  buildTextfieldElementValueExpression,
  buildConstantExpression as constant,
} from '../expressions/build'
import type { ExpressionNode } from '../expressions/nodes'
import type { FilterTerm } from '../filters/filter-tree'
import { makeFilterTreeBuilder } from '../filters/filter-tree-builder'
import { getTaskData, isCategoryDone, isCategoryTodo } from '../tasks/tasks'
import {
  buildAutomationTriggerTimestampDateElementExpression,
  buildCreatedEntryCommentAction,
  buildCreatedEntryTrigger,
  buildDeprecateEntryAction,
  buildEmptyDateElementExpression,
  buildMatchedEntryTrigger,
  buildUpdateEntryAction,
} from './build'

const keys = {
  doneArchive: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_DONE_ARCHIVE_ENTRY',
  createdDueDate: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_CREATED_SET_DUE_DATE',
  workloadAssignMe: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_WORKLOAD_GREATER_ASSIGN_ME',
  inProgressAssign: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_IN_PROGRESS_ASSIGN_MEMBER',
  inProgressComment: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_IN_PROGRESS_CREATE_COMMENT',
  inProgressNotes: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_IN_PROGRESS_UPDATE_NOTES',
  attachmentInProgress: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_ATTACHMENT_UPLOADED_MOVE_TO_IN_PROGRESS',
  unassignedClearDueDate: 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_ASSIGNEES_REMOVED_CLEAR_DUE_DATE',
} as const
type Name = keyof typeof keys
export const startedWorkMessage = 'AUTOMATION_SUGGESTIONS.WHEN_ENTRY_IN_PROGRESS_CREATE_COMMENT_MESSAGE'
export type SuggestionTextKey = (typeof keys)[Name] | typeof startedWorkMessage

const offered: Readonly<Record<string, readonly Name[]>> = {
  project: Object.keys(keys) as Name[],
  taskList: ['doneArchive', 'createdDueDate', 'unassignedClearDueDate'],
}

export interface AutomationSuggestion {
  name: string
  triggerIconClassNames: string
  actionIconClassNames: string
  automation: { name: string; trigger: AutomationTrigger; actions: readonly AutomationAction[] }
}

interface Input {
  list: List
  listElements: readonly ListElement[]
  userId: number | null | undefined
  say: (key: SuggestionTextKey, values?: Record<string, string>) => string
}
type Draft = readonly [icons: [trigger: string, action: string], trigger: AutomationTrigger, action: AutomationAction]

/** Where the title stands in the sentence, whatever the language. */
const marker = 'automation-suggestions-when-entry-in-progress-create-comment-message-title-placeholder'

export function getSuggestionsForList({ list, listElements, userId, say }: Input): AutomationSuggestion[] {
  const listId = list.id
  const { term, dateTerm, filterTree } = makeFilterTreeBuilder({ listElements })
  const find = (role: string) => listElements.find(({ resourceRole }) => resourceRole === role)
  const dueDate = find('dueDate')
  const assignments = find('assignments')
  const title = find('title')
  const notes = find('notes')
  const files = find('files')
  const workload = find('workload')
  const taskData = getTaskData({ list, listElements })
  const stage = taskData?.listElement
  const done = taskData?.done
  const inProgress = stage?.elementData?.predefinedCategories?.find(
    category => !isCategoryTodo(category) && !isCategoryDone(category),
  )

  const entry = buildAutomationTriggerEntryExpression()
  const set = (element: ListElement, value: ExpressionNode) =>
    buildUpdateEntryAction({
      entryIdentifiers: entry,
      entryPrototype: buildEntryPrototypeExpression([buildEntryPrototypeElementValue({ element, value })]),
    })
  const when = (toFilter: readonly FilterTerm[], fromFilter?: readonly FilterTerm[]) =>
    buildMatchedEntryTrigger({
      listId,
      toFilter: filterTree({ terms: toFilter }),
      fromFilter: fromFilter && filterTree({ terms: fromFilter }),
    })
  const isIn = (element: ListElement, category: Category, negated = false) =>
    term({ elementId: element.id, modus: filterTermModi.EQUALS, negated, value: [category.id] })
  const isEmpty = ({ id }: ListElement, negated = false) =>
    term({ elementId: id, modus: filterTermModi.EMPTY, negated })
  const assign = (element: ListElement) =>
    set(element, buildPersonsElementValueExpression({ persons: constant([userId]) }))

  function writeStartedWork(element: ListElement): Expression {
    const value = buildEntryElementValueExpression({ element, entryIdentifiers: entry })
    const [first = '', ...rest] = say(startedWorkMessage, { title: marker }).split(marker)
    const pieces = [constant(first), buildFormatTextElementValueExpression({ value }), ...rest.map(constant)]
    return buildTemplateExpression(pieces.filter(({ value: piece }) => piece !== ''))
  }

  const drafts: Readonly<Record<Name, () => Draft | false | null | undefined>> = {
    doneArchive: () =>
      stage &&
      done && [
        ['ti ti-box-sub-checked', 'ti ti-archive'],
        when([isIn(stage, done)]),
        buildDeprecateEntryAction({ entryIdentifiers: entry }),
      ],
    createdDueDate: () =>
      dueDate && [
        ['ti ti-created', 'ti ti-due-date'],
        buildCreatedEntryTrigger({ listId }),
        set(
          dueDate,
          buildAddDurationToDateElementValueExpression({
            value: buildAutomationTriggerTimestampDateElementExpression({ hasTime: false }),
            duration: constant({ amount: 5, unit: 'day' }),
          }),
        ),
      ],
    workloadAssignMe: () =>
      Boolean(userId) &&
      workload &&
      assignments && [
        ['ti ti-number', 'ti ti-members-o'],
        when([term({ elementId: workload.id, modus: filterTermModi.LESS_OR_EQUAL, negated: true, value: 10 })]),
        assign(assignments),
      ],
    inProgressAssign: () =>
      Boolean(userId) &&
      stage &&
      inProgress &&
      assignments && [['ti ti-labels', 'ti ti-members-o'], when([isIn(stage, inProgress)]), assign(assignments)],
    inProgressComment: () =>
      stage &&
      inProgress &&
      title && [
        ['ti ti-labels', 'ti ti-comments'],
        when([isIn(stage, inProgress)]),
        buildCreatedEntryCommentAction({ entryIdentifiers: entry, message: writeStartedWork(title) }),
      ],
    inProgressNotes: () =>
      Boolean(userId) &&
      stage &&
      inProgress &&
      title &&
      notes && [
        ['ti ti-labels', 'ti ti-text'],
        when([isIn(stage, inProgress)]),
        set(notes, buildTextfieldElementValueExpression({ text: writeStartedWork(title) })),
      ],
    attachmentInProgress: () =>
      stage &&
      done &&
      inProgress &&
      files && [
        ['ti ti-attachment', 'ti ti-labels'],
        when([isEmpty(files, true), isIn(stage, done, true)], [isEmpty(files), isIn(stage, done, true)]),
        set(stage, buildCategoriesElementValueExpression({ categories: constant([inProgress.id]) })),
      ],
    unassignedClearDueDate: () =>
      dueDate &&
      assignments && [
        ['ti ti-updated-by-o', 'ti ti-set-default-reminder'],
        when(
          [isEmpty(assignments), dateTerm({ elementId: dueDate.id, dateType: dateTimeFilterModi.FILLED })],
          [isEmpty(assignments, true)],
        ),
        set(dueDate, buildEmptyDateElementExpression()),
      ],
  }

  return (offered[list.resourceType ?? ''] ?? []).flatMap(key => {
    const draft = drafts[key]()
    if (!draft) return []
    const [[triggerIconClassNames, actionIconClassNames], trigger, action] = draft
    const name = say(keys[key])
    return { name, triggerIconClassNames, actionIconClassNames, automation: { name, trigger, actions: [action] } }
  })
}
