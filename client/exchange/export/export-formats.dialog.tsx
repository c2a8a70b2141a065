import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListRow, ListSection } from '#client/ui'
import type { List } from '#contract/lists'

const formats = [
  ['CSV', 'file-spreadsheet', 'EXPORT.CSV_HINT'],
  ['PDF', 'file-type-pdf', 'EXPORT.PDF_HINT'],
  ['JSON', 'braces', 'EXPORT.JSON_HINT'],
] as const

/** In which form a list leaves. */
export const ExportFormatsDialog = defineDialog<{ list: List }>(
  'ExportFormatsDialog',
  { size: 'small', isForm: false, bringsField: true },
  ({ list$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const list = peek(list$)
    const asPage = { containerKey: $dialog.containerKey }
    const filter = scope.service('CollectionService').getFilterFor({ listId: list.id })
    return () => (
      <>
        <DialogHeader title={text('EXPORT.TITLE', { name: list.name })} />
        <DialogContent>
          <ListSection isMenu>
            {formats.map(([mode, icon, hint]) => (
              <ListRow
                key={mode}
                role="menuitem"
                icon={icon}
                title={mode}
                subTitle={text(hint)}
                opens="page"
                onPress={() => void dialogs.show('ListExportDialog', { list, mode, filter }, asPage)}
              />
            ))}
            <ListRow
              role="menuitem"
              icon="file-zip"
              title={text('QUOTAS.FILES')}
              subTitle={text('EXPORT.FILES_HINT')}
              opens="page"
              onPress={() => void dialogs.show('ListExportFilesDialog', { list }, asPage)}
            />
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ExportFormatsDialog: typeof ExportFormatsDialog
  }
}
