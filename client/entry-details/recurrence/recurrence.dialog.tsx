import './recurrence.css'
import { followPermission, readValue } from '#client/controls'
import { nameInSentence, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  isConfirmed,
  ListRow,
  ListSection,
  withWholeInput,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { getDateDisplayString } from '#shared/dates/display'
import { isProvisionalRule, type RecurrenceRule } from '#shared/recurrence/rule'
import { explainSubentries, writeRule } from './entry-recurrence'

export interface RecurrenceInput {
  list: List
  rule: RecurrenceRule
  entry: ListEntry
  /** The entry went with all others that the rule has made. */
  onEntriesArchived(): void
}

/** How an entry repeats, and when it comes next. Here the repetition ends. */
export const RecurrenceDialog = withWholeInput(
  defineDialog<{ given: RecurrenceInput }, null>(
    'RecurrenceDialog',
    { size: 'small', isForm: false },
    ({ given$ }, scope, $dialog) => {
      const { list, rule, entry, onEntriesArchived } = peek(given$)
      const service = scope.service('RecurrenceService')
      const user = scope.service('AuthenticationService')
      const canUpdate$ = followPermission(scope, list, 'updateListEntries')
      const canArchive$ = followPermission(scope, list, 'deprecateListEntries')
      const isTask = rule.type === 'task'
      const elements$ = scope.AsyncComputedObservableValue(
        [],
        () => scope.service('TavrikStore').elements({ listId: list.id }).load(),
        [],
      )
      const element$ = scope.ComputedObservableValue(() => elements$.getValue().find(({ id }) => id === rule.elementId))
      const write = (date: number | string) => {
        const element = element$.getValue()
        const hasTime = isTask && element !== undefined && readValue(entry, element, 'hasTime') === true
        return getDateDisplayString({
          startDate: typeof date === 'number' ? new Date(date) : date,
          hasTime,
          // Days are those of the rule's own zone: west of it, each would be the one before.
          timezone: hasTime ? user.getTimezone() : (rule.timezone ?? user.getTimezone()),
          userSettings: user.getUserSettings(),
        })
      }
      const next$ = scope.AsyncComputedObservableValue(
        [element$],
        async element => {
          if (!isTask) return service.getNextOccurrenceMoment(rule, Date.now())
          // Its field is on its way: until then this would read as the last one.
          if (!element) return undefined
          const date = readValue(entry, element, 'date')
          const { occurrence } = entry
          const isLast = rule.count !== null && rule.count !== undefined && (occurrence?.sequence ?? 0) >= rule.count
          if (!date || !occurrence || isLast) return null
          return service.getNextOccurrenceMoment({ ...rule, dateTimeStart: date }, Date.parse(date))
        },
        undefined as number | null | undefined,
      )
      let isDeleting = false
      async function remove({ deprecateEntries }: { deprecateEntries: boolean }): Promise<void> {
        const kind = deprecateEntries ? 'DELETE_AND_DEPRECATE_ENTRIES' : 'DELETE'
        const names = { entryNamePlural: nameInSentence(list, 2) }
        const question = {
          title: text(`RECURRENCE.${kind}.TITLE`, names),
          text: text(`RECURRENCE.${kind}.TEXT`, names),
          okButtonText: text(deprecateEntries ? 'SUBENTRIES.ARCHIVE' : 'RECURRENCE.STOP'),
        }
        if (isDeleting || !(await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question)))) return
        isDeleting = true
        try {
          await service.deleteRecurrenceRule({ listId: rule.listId, ruleId: rule.id, deprecateEntries })
          await $dialog.submit()
          if (deprecateEntries) onEntriesArchived()
        } catch {
          const message = text('RECURRENCE.ERRORS.DELETING_RULE_FAILED')
          scope.service('ToastService').create({ type: 'error', message, showOkayButton: true })
        } finally {
          isDeleting = false
        }
      }
      const writeNext = () => {
        const next = next$.getValue()
        if (next === undefined) return ''
        return next === null ? text('RECURRENCE.NO_MORE_OCCURRENCES') : write(next)
      }
      return () => (
        <>
          <DialogHeader title={text('REPEATER')} />
          <DialogContent>
            <ListSection
              footer={
                <>
                  {text(isTask ? 'RECURRENCE.TASK_RULE_EXPLANATION' : 'RECURRENCE.AUTO_RULE_EXPLANATION')}
                  <span class="tavrik-recurrence__note">
                    {explainSubentries(elements$.getValue(), entry, rule.type)}
                  </span>
                </>
              }
            >
              <ListRow title={element$.getValue()?.name} subTitle={writeRule(rule)} />
              {!isTask && <ListRow title={text('RECURRENCE.START')} right={write(rule.dateTimeStart)} />}
              <ListRow title={text('RECURRENCE.NEXT')} right={writeNext()} />
            </ListSection>
            {canUpdate$.getValue() && (
              <Button kind="quiet-danger" icon="repeat-off" onPress={() => void remove({ deprecateEntries: false })}>
                {text('RECURRENCE.STOP')}
              </Button>
            )}
            {canUpdate$.getValue() && canArchive$.getValue() && !isProvisionalRule(rule) && (
              <Button kind="quiet-danger" icon="archive" onPress={() => void remove({ deprecateEntries: true })}>
                {text('RECURRENCE.STOP_AND_ARCHIVE')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    RecurrenceDialog: typeof RecurrenceDialog
  }
}
