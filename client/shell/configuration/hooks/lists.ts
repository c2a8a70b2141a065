/** What every product answers about lists and their entries, unless it says otherwise. */
import { getEntryDisplayString, type Observable, peek } from '#client/core'
import type { Activity } from '#contract/activities'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { type RecurrenceType, recurrence } from '#shared/constants/data-model/recurrence'
import type { FilterTerm } from '#shared/filters/filter-tree'
import type { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { getTaskData } from '#shared/tasks/tasks'
import { escapeHtml } from '#shared/text/escape'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import type { AppConfigProvider } from '../app-config'

type OfList = { list: List }
type WithFields = OfList & { listElements: readonly ListElement[] }
type OfEntry = OfList & { listEntry: ListEntry }

declare module '#client/shell' {
  interface Hooks {
    canListBeShared: (context: OfList) => boolean
    canPerformListOperation: () => boolean
    isListMuted: (context: OfList) => boolean
    getAutomationSuggestionsForList: () => (context: OfList) => object[]
    loadPreferredListViewParams: (context: OfList & { similarViewAllId?: AllId }) => {
      viewType: number | 'any'
      autoCreatePreferredViewType: boolean
      similarViewAllId?: AllId
    }
    /** What a personal view leaves out of each list, beside the person's own filter. */
    additionalFilterTerms: (
      context: WithFields & { view: { type?: number }; filterBuilder: ReturnType<typeof makeFilterTreeBuilder> },
    ) => FilterTerm[]
    useDialogForCreationOfEntriesInList: (context: OfList) => boolean
    supportedRecurrenceRuleTypes: (context: OfList) => RecurrenceType[]
    'tavrikChatContent.convertCommentToTaskLogic': (context: { list$: Observable<List | null | undefined> }) => {
      isDisabledForComment(activity?: Activity): boolean
      isHiddenForComment(activity?: Activity): boolean
      convertComment(activity?: Activity): Promise<unknown> | undefined
    }

    'tavrikUiBadge.isEntryValueEditable': (context: OfEntry & { listElement: ListElement }) => boolean
    'tavrikUiBadge.getEntryDisplayString': (context: OfEntry & WithFields) => string
    'tavrikUiBadge.getEntryDisplayStringClassNames': (context: OfEntry & WithFields) => string
    'tavrikUiBadge.getCustomSplitElements': (context: OfEntry) => readonly { text: string; color?: string | null }[]
    'tavrikUiBadge.splitElementsFilter': (context: OfEntry & WithFields) => readonly ListElement[]
    renderEntryAsHtmlForPrint: (context: { listEntry: ListEntry }) => string
    printList: (context: OfList) => Promise<unknown>
  }
}

const isDisabledForComment = (comment?: Activity) =>
  !comment?.message && !comment?.enrichments?.some(({ type }) => type === enrichmentTypes.FILE)

export function answerForLists({ setInContext }: AppConfigProvider): void {
  setInContext('canListBeShared', [], () => true)
  setInContext('canPerformListOperation', [], () => true)
  setInContext('isListMuted', [], () => false)
  setInContext('getAutomationSuggestionsForList', [], () => () => [])
  setInContext('loadPreferredListViewParams', [], (_, { similarViewAllId }) => ({
    viewType: 'any' as const,
    autoCreatePreferredViewType: false,
    similarViewAllId,
  }))
  setInContext(
    'useDialogForCreationOfEntriesInList',
    [],
    (_, { list }) => typeof list.settings?.createEntriesUsingFormViewUUID === 'string',
  )
  setInContext('supportedRecurrenceRuleTypes', [], (_, { list }) => [
    ...(isListSomeKindOfTaskList(list) ? [recurrence.types.task] : []),
    recurrence.types.auto,
  ])

  // What is done is nobody's assignment any more.
  setInContext('additionalFilterTerms', [], (_, { view, list, listElements, filterBuilder }) => {
    if (view.type !== viewTypes.USER_ASSIGNMENTS || !isListSomeKindOfTaskList(list)) return []
    const tasks = getTaskData({ list, listElements })
    const elementId = tasks?.listElement.id
    const doneId = tasks?.done?.id
    if (elementId !== undefined && doneId !== undefined)
      return [filterBuilder.term({ elementId, modus: filterTermModi.EQUALS, negated: true, value: [doneId] })]
    console.error('additionalFilterTerms: Unexpected lack of task data', { listId: list.id })
    return []
  })

  setInContext(
    'tavrikChatContent.convertCommentToTaskLogic',
    ['TavrikStore', 'UserAccessService'],
    (needed, { list$ }) => {
      const { TavrikStore, UserAccessService } = needed
      function isHiddenForComment(comment?: Activity): boolean {
        const list = list$.getValue()
        if (!comment || comment.deprecated_at || !list || !isListSomeKindOfTaskList(list)) return true
        if (!UserAccessService.can('CONVERT_COMMENT_TO_ENTRY', { listId: list.id })) return true
        return (
          comment.enrichments?.some(({ type, listId }) => type === enrichmentTypes.LIST_ENTRY && listId === list.id) ??
          false
        )
      }
      function convertComment(comment?: Activity): Promise<unknown> | undefined {
        const listId = peek(list$)?.id
        if (!comment || listId === undefined || isHiddenForComment(comment) || isDisabledForComment(comment))
          return undefined
        const activity = TavrikStore.activity({ listId: comment.listId ?? listId, uuid: comment.uuid })
        return TavrikStore.dispatch(activity.convertToEntry({ entryIdentifiers: { listId, uuid: createUUID() } }))
      }
      return { isDisabledForComment, isHiddenForComment, convertComment }
    },
  )

  setInContext('tavrikUiBadge.isEntryValueEditable', [], () => true)
  setInContext('tavrikUiBadge.getEntryDisplayString', [], (_, { list, listEntry }) =>
    getEntryDisplayString(listEntry, list),
  )
  setInContext('tavrikUiBadge.getEntryDisplayStringClassNames', [], (_, { listEntry }) =>
    listEntry.displayString ? '' : 'tavrik-display-string--default',
  )
  setInContext('tavrikUiBadge.getCustomSplitElements', [], () => [])
  setInContext('tavrikUiBadge.splitElementsFilter', [], (_, { listElements }) => listElements)
  setInContext('renderEntryAsHtmlForPrint', [], (_, { listEntry }) => escapeHtml(listEntry.displayString))
}
