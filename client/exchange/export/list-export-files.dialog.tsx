import './export.css'
import { ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { Button, Checkbox, DialogContent, DialogFooter, DialogHeader, defineDialog, Segments } from '#client/ui'
import type { List } from '#contract/lists'
import { isFilterEmpty } from '#shared/filters/filter-tree'

/** All files of a list in one archive, or those of the entries that its filter shows. */
export const ListExportFilesDialog = defineDialog<{ list: List }>(
  'ListExportFilesDialog',
  { size: 'small', isForm: false },
  ({ list$ }, scope) => {
    const list = peek(list$)
    const files = scope.service('TavrikFileService')
    const dialogs = scope.service('TavrikUiDialogService')
    const names = { ...scope.service('AppRules').getTranslateValues({ list }), list: list.name }
    const filter = scope.service('CollectionService').getFilterFor({ listId: list.id })?.buildFilterCriteria() ?? null
    const hasFilter = !isFilterEmpty(filter)
    const isFiltered$ = ObservableValue(false)
    const includeDeprecatedEntries$ = ObservableValue(false)
    const archive$ = ObservableValue<Blob | undefined>(undefined)
    for (const choice$ of [isFiltered$, includeDeprecatedEntries$])
      scope.own(choice$.onChange(() => archive$.setValue(undefined)))

    async function generate(): Promise<void> {
      const input = {
        listId: list.id,
        filter: peek(isFiltered$) ? filter : null,
        includeDeprecatedEntries: peek(includeDeprecatedEntries$),
      }
      const archive = await dialogs.createDialog('ExportFilesDialog', input).open().catch(ignoreCancel)
      archive$.setValue(archive ?? undefined)
    }
    const download = () => {
      const blob = peek(archive$)
      if (blob) void files.downloadBlob({ blob, filename: `${list.name}.zip` })
    }

    return () => (
      <>
        <DialogHeader title={text('EXPORT_FILES')} />
        <DialogContent>
          <div class="tavrik-export">
            {hasFilter && (
              <Segments
                label={text('EXPORT_LIST_DIALOG.WHICH')}
                value={isFiltered$.getValue()}
                options={[
                  { value: false, title: text('EXPORT_LIST_DIALOG.EXPORT_ALL_ITEMS', names) },
                  { value: true, title: text('EXPORT_LIST_DIALOG.EXPORT_WITH_CURRENT_FILTER', names) },
                ]}
                onChange={isFiltered => isFiltered$.setValue(isFiltered)}
              />
            )}
            <Checkbox value$={includeDeprecatedEntries$}>{text('EXPORT_FILES.OF_ARCHIVED', names)}</Checkbox>
          </div>
        </DialogContent>
        <DialogFooter>
          {archive$.getValue() ? (
            <Button kind="primary" icon="download" onPress={download}>
              {text('EXPORT_LIST_DIALOG.DOWNLOAD')}
            </Button>
          ) : (
            <Button kind="primary" onPress={generate}>
              {text('EXPORT_LIST_DIALOG.GENERATE')}
            </Button>
          )}
        </DialogFooter>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListExportFilesDialog: typeof ListExportFilesDialog
  }
}
