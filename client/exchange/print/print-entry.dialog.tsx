import { defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { PrintPreview } from './print-preview'

/** The open entry on paper. */
export const PrintEntryDialog = defineDialog<{ list: List; listEntry: ListEntry }>(
  'PrintEntryDialog',
  { size: 'large', isForm: false },
  ({ list$, listEntry$ }) =>
    () => <PrintPreview list={list$.getValue()} listEntries={[listEntry$.getValue()]} />,
)

declare module '#client/ui' {
  interface Dialogs {
    PrintEntryDialog: typeof PrintEntryDialog
  }
}
