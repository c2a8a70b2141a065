import './import.css'
import { fieldViewOf } from '#client/controls'
import { getLocale, ObservableValue, peek, Scope, TavrikCSVService, text } from '#client/core'
import { describeError } from '#client/shell'
import { Checkbox, DialogHeader, defineDialog, Empty, Input, iconOf, Notice, Select, SkeletonRows } from '#client/ui'
import type { CsvPreview } from '#contract/list-exchange'
import type { List, Workspace } from '#contract/lists'
import { nameZone } from '#shared/dates/zone-name'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { untilEnd } from '#shared/exchange/cells'
import { getFormattedNumberText } from '#shared/text/numbers'
import { createUUID } from '#shared/utils/random'
import { kindOf, type PreviewColumn, PreviewTable } from './preview-table'

interface PreviewInput {
  csvString: string
  fileName?: string | undefined
  workspace: Workspace
}

/** What the server would make of a file, and then the list itself. */
export const CSVImportPreviewDialog = defineDialog<PreviewInput, List>(
  'CSVImportPreviewDialog',
  { size: 'large', isForm: true, isWizard: true, submitOnEnter: false },
  (props, scope, $dialog) => {
    const csvString = peek(props.csvString$)
    const fileName = peek(props.fileName$)
    const workspace = peek(props.workspace$)
    const lists = scope.service('ListModelService')
    const toasts = scope.service('ToastService')
    const dates = scope.service('DateControlService')
    const delimiters = TavrikCSVService.getParseDelimiters()
    const delimiter$ = ObservableValue<string | null>(null)
    const hasHeader$ = ObservableValue(true)
    /** By which entries are called. Without a choice the server finds it. */
    const titleColumn$ = ObservableValue<number | null>(null)
    const preview$ = ObservableValue<CsvPreview | undefined>(undefined)
    const isPreparing$ = ObservableValue(false)
    const problem$ = ObservableValue<string | undefined>(undefined)
    const name$ = ObservableValue('')
    /** The same at every attempt: one whose answer got lost has made the list all the same. */
    const uuid = createUUID()
    const file = () => ({
      importMethod: 'csv',
      csvString,
      delimiter: peek(delimiter$) ?? 'automatic',
      shouldUseFirstRowAsHeader: peek(hasHeader$),
      titleColumn: peek(titleColumn$),
    })

    let isOutdated = false
    async function prepare(): Promise<void> {
      isOutdated = true
      if (peek(isPreparing$)) return
      isPreparing$.setValue(true)
      while (isOutdated && !scope.isEnded) {
        isOutdated = false
        const asked = { ...file(), name: fileName ?? null }
        try {
          const preview = await lists.previewCsv(workspace.id ?? 'default', asked)
          if (isOutdated) continue
          preview$.setValue(preview)
          if (!peek(name$)) name$.setValue(preview.name)
          if (delimiters.some(({ delimiter }) => delimiter === preview.delimiter))
            delimiter$.setValue(preview.delimiter)
          problem$.setValue(undefined)
        } catch (error) {
          problem$.setValue(describeError(TavrikError.from(error)))
        }
      }
      isPreparing$.setValue(false)
    }
    void prepare()

    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const urls = scope.service('TavrikUrlService')
    /** The page may hear of the finished list a little later than this dialog. */
    function open(list: List): void {
      const waiting = new Scope('finished list')
      const isReady = () => {
        const known = peek(allListsById$)[list.id]
        return known !== undefined && !known.isBuilding
      }
      const go = () => {
        waiting.end()
        void urls.goToResourceState({ list })
      }
      waiting.own(allListsById$.onChange(() => isReady() && go()))
      waiting.after(isReady() ? 0 : 5000, go)
    }
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      if (peek(isPreparing$) || peek(problem$) || !peek(preview$)) return
      const name = peek(name$).trim() || (peek(preview$)?.name as string)
      try {
        const { list } = await lists.importCsv((workspace.shortId ?? workspace.id) as string, {
          ...file(),
          list: { name, uuid, resourceType: 'database' },
        })
        resolve(list)
        open(list)
      } catch (error) {
        const reason = TavrikError.from(error)
        const known = Object.values(peek(allListsById$)).find(each => each?.uuid === uuid)
        if (reason.key === 'RESOURCE_ALREADY_EXISTS' && known) {
          resolve(known)
          open(known)
        } else toasts.error(text('IMPORT.FAILED'), { message: describeError(reason) })
      }
    })

    const write = (value: CsvPreview['rows'][number][number], column: CsvPreview['columns'][number]): string => {
      if (value === null || value === undefined) return ''
      const { decimalFormat } = scope.service('AuthenticationService').getUserSettings()
      if (column.elementcategoryName === 'Number')
        return getFormattedNumberText({ number: value as number, listElement: column, decimalFormat })
      // A day without a time is stored as such.
      if (typeof value === 'string' && column.elementcategoryName === 'Date') {
        const [startDate = '', endDate] = value.split(untilEnd)
        return dates.getDisplayString({ startDate, endDate, hasTime: startDate.includes('T') })
      }
      if (typeof value === 'boolean') return text(value ? 'IMPORT.YES' : 'IMPORT.NO')
      return String(value)
    }
    /** Spreadsheets have the end in a column of its own. Each event would last an hour, and each phase a day. */
    function explainEnds({ columns, rows }: CsvPreview): string {
      const hasEnds = (place: number) => rows.some(row => String(row[place]).includes(untilEnd))
      const dates = columns.flatMap((column, place) =>
        column.elementcategoryName === 'Date' && !hasEnds(place) ? [{ column, place }] : [],
      )
      const [first, second] =
        rows
          .map(row => dates.flatMap(({ column, place }) => write(row[place] ?? null, column) || []))
          .find(written => written.length > 1) ?? []
      return first && second ? text('IMPORT.DATES_WITH_AN_END', { example: `${first}${untilEnd}${second}` }) : ''
    }
    /** A contract from elsewhere may mean another clock. */
    function explainTimes({ columns, rows }: CsvPreview): string {
      const isTime = (value: unknown, place: number) =>
        columns[place]?.elementcategoryName === 'Date' && String(value).includes('T')
      const zone = nameZone(scope.service('AuthenticationService').getTimezone(), getLocale())
      return rows.some(row => row.some(isTime)) ? text('IMPORT.TIMES_OF_ZONE', { zone }) : ''
    }
    const columnsOf = ({ columns }: CsvPreview): PreviewColumn[] =>
      columns.map(({ name, elementcategoryName, isPrimary }, place) => ({
        id: String(place),
        name,
        icon:
          iconOf(fieldViewOf({ elementcategory: elementcategoriesByName[elementcategoryName].id }).iconClassNames) ??
          'letter-case',
        kind: isPrimary ? 'title' : kindOf(elementcategoryName),
      }))

    return () => {
      const preview = preview$.getValue()
      const problem = problem$.getValue()
      return (
        <>
          <DialogHeader title={text('CSV_IMPORT.PREVIEW_BUTTON')} submit={text('IMPORT.CREATE_LIST')} />
          <section class="tavrik-import tavrik-import__preview" aria-busy={isPreparing$.getValue()}>
            <header class="ui-bar tavrik-import__bar">
              <span class="tavrik-import__name">
                <Input value$={name$} label={text('PLACES.NAME')} />
              </span>
              <span class="ui-push" />
              <Checkbox
                value={hasHeader$.getValue()}
                onChange={hasHeader => {
                  hasHeader$.setValue(hasHeader)
                  titleColumn$.setValue(null)
                  void prepare()
                }}
              >
                {text('IMPORT.HAS_HEADER')}
              </Checkbox>
              <span class="tavrik-import__delimiter">
                <Select
                  label={text('DELIMITER')}
                  value={delimiter$.getValue()}
                  options={delimiters.map(({ delimiter, translateId }) => ({
                    value: delimiter,
                    title: text(translateId),
                  }))}
                  onChange={delimiter => {
                    delimiter$.setValue(delimiter)
                    titleColumn$.setValue(null)
                    void prepare()
                  }}
                />
              </span>
            </header>
            {problem && (
              <div class="tavrik-import__problem">
                <Notice kind="error">{problem}</Notice>
              </div>
            )}
            {preview ? (
              <>
                {preview.columns.length > 1 && (
                  <div class="tavrik-import__called">
                    <span>{text('IMPORT.CALLED_BY')}</span>
                    <Select
                      label={text('IMPORT.CALLED_BY')}
                      value={preview.columns.findIndex(({ isPrimary }) => isPrimary)}
                      options={preview.columns.map(({ name }, value) => ({ value, title: name }))}
                      onChange={place => {
                        titleColumn$.setValue(place)
                        void prepare()
                      }}
                    />
                  </div>
                )}
                <PreviewTable
                  columns={columnsOf(preview)}
                  rows={preview.rows.map(row =>
                    preview.columns.map((column, place) => write(row[place] ?? null, column)),
                  )}
                />
                {[
                  preview.rowCount > preview.rows.length &&
                    text('IMPORT.FIRST_ROWS', { shown: preview.rows.length, count: preview.rowCount }),
                  explainEnds(preview),
                  explainTimes(preview),
                ].map(note => note && <p class="tavrik-import__more ui-meta">{note}</p>)}
              </>
            ) : (
              !problem && <SkeletonRows count={8} />
            )}
            {!preview && problem && <Empty icon="table-off" title={text('IMPORT.NO_PREVIEW')} />}
          </section>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CSVImportPreviewDialog: typeof CSVImportPreviewDialog
  }
}
