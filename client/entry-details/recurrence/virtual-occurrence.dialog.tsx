import { followPermission, makeEntrySummary, readValue } from '#client/controls'
import { getEntryDisplayString, joinNames, ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListRow, ListSection } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { hasFormula, isPaired } from '#shared/elements/elements'
import { isSummed } from '#shared/entries/carried-fields'

export interface VirtualOccurrenceInput {
  listId: number
  ruleId: number
  /** Its number in the series. */
  sequence: number
  /** What it says, for those who came to read it. */
  occurrence: ListEntry
  list: List
  elements: readonly ListElement[]
}

const reasons = {
  create: 'virtual-occurrence-dialog-create-occurrence',
  except: 'virtual-occurrence-dialog-create-exception',
} as const

/**
 * An occurrence that nobody stored yet: it becomes an entry of its own, which is the answer, or leaves the series. Who may
 * only read sees what it says.
 */
export const VirtualOccurrenceDialog = defineDialog<VirtualOccurrenceInput, ListEntry | null>(
  'VirtualOccurrenceDialog',
  { size: 'small', isForm: false },
  ({ listId$, ruleId$, sequence$, occurrence$, list$, elements$ }, scope, $dialog) => {
    const { dispatch, recurrenceRule } = scope.service('TavrikStore')
    const rule = recurrenceRule({ listId: peek(listId$), id: peek(ruleId$) })
    const at = { sequence: peek(sequence$) }
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel) return reject()
      if (reasonToClose === reasons.create) {
        const { entries } = await dispatch(rule.createOccurrence(at))
        return resolve(entries.find(({ occurrence }) => occurrence?.sequence === at.sequence) ?? null)
      }
      if (reasonToClose !== reasons.except) return undefined
      await dispatch(rule.createException(at))
      return resolve(null)
    })
    const list = peek(list$)
    const canCreate$ = followPermission(scope, list, neededRights.CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE)
    const canExcept$ = followPermission(scope, list, neededRights.CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE)
    // What was worked out for the first date, such as the places that are left, says nothing of this one.
    const told = peek(elements$).filter(element => !hasFormula(element))
    const summarize = makeEntrySummary(scope.service('ElementsTextTemplates'), ObservableValue(told))
    // Those whom others have linked to the first date, such as the guests that it counts, stay with that one.
    const left = peek(elements$).filter(
      element =>
        isPaired(element) &&
        !readValue(peek(occurrence$), element, 'references') &&
        isSummed(element.uuid, peek(elements$)),
    )
    const row = (reason: keyof typeof reasons, icon: 'pencil' | 'calendar-off', title: 'MAKE_REAL' | 'LEAVE_OUT') => (
      <ListRow
        icon={icon}
        title={text(`RECURRENCE.OCCURRENCE.${title}`)}
        subTitle={[
          text(`RECURRENCE.OCCURRENCE.${title}_EXPLANATION`),
          title === 'MAKE_REAL' &&
            left.length > 0 &&
            text('LIST_ENTRIES.NOT_COPIED', { fields: joinNames(left.map(({ name }) => name)) }),
        ]
          .filter(Boolean)
          .join(' · ')}
        onPress={() => void $dialog.submit(reasons[reason])}
      />
    )
    return () => (
      <>
        <DialogHeader title={getEntryDisplayString(peek(occurrence$), list)} />
        <DialogContent>
          <ListSection>
            <ListRow icon="calendar" subTitle={summarize(peek(occurrence$))} />
            {canCreate$.getValue() && row('create', 'pencil', 'MAKE_REAL')}
            {canExcept$.getValue() && row('except', 'calendar-off', 'LEAVE_OUT')}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    VirtualOccurrenceDialog: typeof VirtualOccurrenceDialog
  }
}
