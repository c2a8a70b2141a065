import { defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { PrintPreview } from './print-preview'

/** Several entries on paper, each on pages of its own. */
export const PrintEntriesDialog = defineDialog<{ list: List; listEntries: readonly ListEntry[]; total?: number }>(
  'PrintEntriesDialog',
  { size: 'large', isForm: false },
  ({ list$, listEntries$, total$ }) =>
    () => <PrintPreview list={list$.getValue()} listEntries={listEntries$.getValue()} total={total$.getValue()} />,
)

declare module '#client/ui' {
  interface Dialogs {
    PrintEntriesDialog: typeof PrintEntriesDialog
  }
}
