import { peek, text } from '#client/core'
import { DialogContent, defineDialog, ListRow, ListSection } from '#client/ui'
import type { ListEntry } from '#contract/entries'

export interface VirtualOccurrenceInput {
  listId: number
  ruleId: number
  /** Its number in the series. */
  sequence: number
}

const reasons = {
  create: 'virtual-occurrence-dialog-create-occurrence',
  except: 'virtual-occurrence-dialog-create-exception',
} as const

/** An occurrence that nobody stored yet: it becomes an entry of its own, which is the answer, or leaves the series. */
export const VirtualOccurrenceDialog = defineDialog<VirtualOccurrenceInput, ListEntry | null>(
  'VirtualOccurrenceDialog',
  { size: 'small', showHeader: false, isForm: false },
  ({ listId$, ruleId$, sequence$ }, scope, $dialog) => {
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
    const row = (reason: keyof typeof reasons, icon: 'pencil' | 'calendar-off', title: 'MAKE_REAL' | 'LEAVE_OUT') => (
      <ListRow
        icon={icon}
        title={text(`RECURRENCE.OCCURRENCE.${title}`)}
        subTitle={text(`RECURRENCE.OCCURRENCE.${title}_EXPLANATION`)}
        onPress={() => void $dialog.submit(reasons[reason])}
      />
    )
    return () => (
      <DialogContent>
        <ListSection>
          {row('create', 'pencil', 'MAKE_REAL')}
          {row('except', 'calendar-off', 'LEAVE_OUT')}
        </ListSection>
      </DialogContent>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    VirtualOccurrenceDialog: typeof VirtualOccurrenceDialog
  }
}
