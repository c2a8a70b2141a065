import '../administration.css'
import { component, copyToClipboardWithToast, ObservableValue, peek, TavrikCSVService, text } from '#client/core'
import { DialogContent, DialogHeader, DialogToggle, ListRow, ListSection } from '#client/ui'
import type { ExportTable } from './tables'

interface ExportPageProps {
  title: string
  summary: string
  table: ExportTable
  filename: string
}
const end = '\r\n'
/** The first lines. */
function preview(csv: string): string {
  const lines = csv.split(end)
  return lines.length > 5 ? [...lines.slice(0, 4), '...'].join(end) : csv
}

/** A table as a file or on the clipboard. */
export const ExportPage = component<ExportPageProps>('tavrikOrganizationExport', (props, scope) => {
  const { title$, summary$, table$, filename$ } = props
  const delimiters = TavrikCSVService.getExportDelimiters()
  const delimiter$ = ObservableValue(TavrikCSVService.getDefaultExportDelimiter())
  const csv$ = scope.AsyncComputedObservableValue(
    [table$, delimiter$],
    (table, { delimiter }) =>
      table.data.length ? TavrikCSVService.stringify(table, { delimiter: delimiter ?? ',', header: true }) : '',
    '',
  )
  const save = () => {
    const blob = TavrikCSVService.makeCSVBlob(peek(csv$))
    void scope.service('TavrikFileService').downloadBlob({ blob, filename: peek(filename$) })
  }
  return () => {
    const csv = csv$.getValue()
    return (
      <>
        <DialogHeader title={title$.getValue()} />
        <DialogContent>
          <ListSection>
            <DialogToggle
              opens={() =>
                TavrikCSVService.getDelimiterSelectionDialog(scope, { delimiters, selectedDelimiter: peek(delimiter$) })
              }
              onResult={chosen => delimiter$.setValue(chosen)}
            >
              <ListRow
                tag="button"
                title={text('DELIMITER')}
                right={text(delimiter$.getValue().translateId)}
                opens="dropdown"
              />
            </DialogToggle>
          </ListSection>
          <ListSection header={summary$.getValue()}>
            <pre class="tavrik-administration__preview">{preview(csv)}</pre>
          </ListSection>
          <ListSection>
            <ListRow
              kind="action"
              icon="download"
              title={text('ADMINISTRATION.DOWNLOAD')}
              isDisabled={!csv}
              onPress={save}
            />
            <ListRow
              kind="action"
              icon="copy"
              title={text('ADMINISTRATION.COPY')}
              isDisabled={!csv}
              onPress={() => void copyToClipboardWithToast(csv, scope.service('ToastService'))}
            />
          </ListSection>
        </DialogContent>
      </>
    )
  }
})
