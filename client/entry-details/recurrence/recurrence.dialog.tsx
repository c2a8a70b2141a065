import { readValue } from '#client/controls'
import { peek, text } from '#client/core'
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
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { writeRule } from './entry-recurrence'

export interface RecurrenceInput {
  list: List
  rule: RecurrenceRule
  entry: ListEntry
}

/** How an entry repeats, and when it comes next. Here the repetition ends. */
export const RecurrenceDialog = withWholeInput(
  defineDialog<{ given: RecurrenceInput }, null>(
    'RecurrenceDialog',
    { size: 'small', isForm: false },
    ({ given$ }, scope, $dialog) => {
      const { list, rule, entry } = peek(given$)
      const service = scope.service('RecurrenceService')
      const user = scope.service('AuthenticationService')
      const isTask = rule.type === 'task'
      const element$ = scope.AsyncComputedObservableValue(
        [],
        async () => {
          const elements = await scope
            .service('TavrikStore')
            .elements({ listId: list.id as number })
            .load()
          return elements.find(({ id }) => id === rule.elementId)
        },
        undefined,
      )
      const write = (date: number | string) => {
        const element = element$.getValue()
        const hasTime = isTask && element !== undefined && readValue(entry, element, 'hasTime') === true
        return getDateDisplayString({
          startDate: typeof date === 'number' ? new Date(date) : date,
          hasTime,
          timezone: user.getTimezone(),
          userSettings: user.getUserSettings(),
        })
      }
      const next$ = scope.AsyncComputedObservableValue(
        [element$],
        async element => {
          if (!isTask) return service.getNextOccurrenceMoment(rule, Date.now())
          const date = element && readValue(entry, element, 'date')
          const { occurrence } = entry
          const isLast = rule.count !== null && rule.count !== undefined && (occurrence?.sequence ?? 0) >= rule.count
          if (!date || !occurrence || isLast) return null
          return service.getNextOccurrenceMoment({ ...rule, dateTimeStart: date }, Date.parse(date))
        },
        undefined as number | null | undefined,
      )
      let isDeleting = false
      async function remove(): Promise<void> {
        const question = {
          title: text('RECURRENCE.DELETE.TITLE'),
          text: text('RECURRENCE.DELETE.TEXT', { entryNamePlural: '' }),
        }
        if (isDeleting || !(await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question)))) return
        isDeleting = true
        try {
          await service.deleteRecurrenceRule({ listId: rule.listId, ruleId: rule.id })
          void $dialog.submit()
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
              footer={text(isTask ? 'RECURRENCE.TASK_RULE_EXPLANATION' : 'RECURRENCE.AUTO_RULE_EXPLANATION')}
            >
              <ListRow title={element$.getValue()?.name} right={writeRule(rule)} />
              {!isTask && <ListRow title={text('RECURRENCE.START')} right={write(rule.dateTimeStart)} />}
              <ListRow title={text('RECURRENCE.NEXT')} right={writeNext()} />
            </ListSection>
            <Button kind="quiet-danger" icon="repeat-off" onPress={() => void remove()}>
              {text('RECURRENCE.STOP')}
            </Button>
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
