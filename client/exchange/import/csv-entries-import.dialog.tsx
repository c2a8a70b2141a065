import './import.css'
import { uniq } from 'es-toolkit'
import { addLabels, fieldViewOf, findNewLabels, writeElement } from '#client/controls'
import { directive, joinNames, peek, TavrikCSVService, text } from '#client/core'
import { offerUndo } from '#client/shell'
import {
  Button,
  Checkbox,
  DialogHeader,
  defineDialog,
  Empty,
  FileInput,
  FilesSelect,
  Icon,
  iconOf,
  Notice,
  Select,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { TavrikElementcategories as elementcategories } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { canFillFromFile } from '#shared/exchange/read-for-field'
import { textEllipsis } from '#shared/formats/entries'
import { holdsWholeNumbers } from '#shared/text/numbers'
import { shorten } from '#shared/text/shorten'
import { createUUID } from '#shared/utils/random'
import { type ImportedField, makeEntriesImport, type SheetColumn } from './entries-import'
import { kindOf, type PreviewColumn, PreviewTable } from './preview-table'
import { csvTypes } from './read-csv-file'

const shownRows = 50
const maxNamedCells = 3

/** What can be done about a column stands below its field, and long lists begin with others. */
const comesIntoView = directive<HTMLElement>(element => {
  element.scrollIntoView({ block: 'nearest' })
  return undefined
})

/** The rows of a file as new entries of a list that is there. All of them are one change, and one undo takes them back. */
export const CSVEntriesImportDialog = defineDialog<{ listId: number }, readonly ListEntry[]>(
  'CSVEntriesImportDialog',
  { size: 'extra-large', isForm: true, isWizard: true, submitOnEnter: false },
  ({ listId$ }, scope, $dialog) => {
    const listId = peek(listId$)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const templates = scope.service('ElementsTextTemplates')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const delimiters = TavrikCSVService.getParseDelimiters()

    const importing = makeEntriesImport(scope, listId)
    const { source$, problem$, isReading$, fields$, columns$, matched$, failed$, entries$ } = importing
    const take = ([file]: readonly unknown[]) => file instanceof File && importing.take(file)

    const mayAddFields = scope
      .service('UserAccessService')
      .hasPermissionsInResource({ listId, permissions: ['createListElements'] })
    const names = () => {
      const list = allListsById$.getValue()[listId]
      return { ...scope.service('AppRules').getTranslateValues({ list }), name: list?.name ?? '' }
    }
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      const entries = peek(entries$)
      if (!entries.length || peek(isReading$)) return
      const step = createUUID()
      const made = await store
        .dispatch(store.entries({ listId }).create(entries), { undoAs: { step } })
        .catch(() => undefined)
      // The shell has told why not.
      if (!made) return
      resolve(made)
      const title = text('IMPORT.DONE', { ...names(), count: entries.length })
      const toasts = scope.service('ToastService')
      const canTakeBack = scope.service('UserAccessService').can('DEPRECATE_LIST_ENTRIES', { listId })
      if (canTakeBack) offerUndo({ TavrikStore: store, ToastService: toasts }, { title, step })
      else toasts.success(title)
    })
    const createField = () =>
      void dialogs.show('CreateElementDialog', {
        listId,
        selectableElementcategories: elementcategories.filter(
          ({ id, isStatic, name }) =>
            !isStatic && name !== 'References' && canFillFromFile({ elementcategory: id } as ListElement),
        ),
      })

    /** The first cells that can't be read: whoever corrects the file has to find them. */
    function nameUnread({ column, unread }: ImportedField): string {
      const names = uniq(unread.map(row => (column.cells[row] ?? '').trim()))
      const shown = names.slice(0, maxNamedCells).map(name => shorten(name, 40))
      return [...shown, ...(names.length > shown.length ? [textEllipsis] : [])].join(', ')
    }

    /** What follows the error of a column: a field that was just made for it has no labels at all. */
    const renderNewLabels = ({ element, column }: ImportedField) => {
      const names = findNewLabels({ element, texts: column.cells })
      return (
        names.length > 0 &&
        scope.service('UserAccessService').can('UPDATE_LIST_ELEMENT', { listId }) && (
          <Button size="s" icon="plus" onPress={() => addLabels(scope, { listId, element, names })}>
            {text('IMPORT.ADD_LABELS', { count: names.length })}
          </Button>
        )
      )
    }

    const renderMatch = (element: ListElement) => {
      const matched = matched$.getValue()
      const column = matched.find(each => each.element === element)?.column ?? null
      const failed = failed$.getValue().find(each => each.element.uuid === element.uuid && each.column === column)
      return (
        <div key={element.uuid} class="tavrik-import__match">
          <span class="tavrik-import__field">
            <Icon name={iconOf(fieldViewOf(element).iconClassNames) ?? 'letter-case'} />
            <span class="ui-truncate" dir="auto">
              {element.name}
            </span>
          </span>
          {column ? <Icon name="arrow-left" /> : <span />}
          <span class={failed && 'tavrik-import__wrong'}>
            <Select<SheetColumn | null>
              label={text('IMPORT.COLUMN_FOR', { field: element.name })}
              value={column}
              options={[
                { value: null, title: text('IMPORT.NO_COLUMN') },
                ...columns$.getValue().map(value => ({
                  value,
                  title: value.name,
                  isDisabled: value !== column && matched.some(each => each.column === value),
                })),
              ]}
              onChange={chosen => importing.match(element, chosen)}
            />
          </span>
          {failed && (
            <div class="tavrik-import__error" ref={failed$.getValue().length === 1 ? comesIntoView : undefined}>
              <p class="ui-field__error" role="alert">
                {text('CSV_PARSE_ROW_FOR_ELEMENT_ERROR_MESSAGE', {
                  rows: failed.unread.length,
                  type: holdsWholeNumbers(element) ? 'Integer' : typeNameOf(element),
                })}
              </p>
              <p class="ui-small ui-muted" dir="auto">
                {nameUnread(failed)}
              </p>
              {renderNewLabels(failed)}
              <Button size="s" onPress={() => importing.leaveEmpty(failed)}>
                {text('IMPORT.LEAVE_EMPTY')}
              </Button>
            </div>
          )}
        </div>
      )
    }
    const renderSettings = (file: File) => (
      <div class="tavrik-import__settings ui-stack ui-scroll">
        <div class="ui-attachment">
          <span class="ui-tile ui-tile--l" data-color="green">
            <Icon name="file-spreadsheet" />
          </span>
          <span class="ui-attachment__main">
            <span class="ui-attachment__title ui-truncate">{file.name}</span>
            <span class="ui-meta ui-truncate tavrik-import__info">
              {scope.service('TavrikFileService').getFileBlobInfoString(file)}
            </span>
          </span>
          <FileInput accept={`${csvTypes},.csv,.tsv,.txt`} size="s" onChange={take}>
            {text('IMPORT.OTHER_FILE')}
          </FileInput>
        </div>
        <div>
          <div class="tavrik-import__match">
            <span class="ui-secondary">{text('DELIMITER')}</span>
            <span />
            <Select
              label={text('DELIMITER')}
              value={source$.getValue().delimiter}
              options={delimiters.map(({ delimiter, translateId }) => ({ value: delimiter, title: text(translateId) }))}
              onChange={importing.divideBy}
            />
          </div>
          <Checkbox value$={importing.hasHeader$}>{text('IMPORT.HAS_HEADER')}</Checkbox>
        </div>
        {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
        {columns$.getValue().length > 0 && (
          <div>
            <div class="tavrik-import__match tavrik-import__match--head">
              <h3>{text('IMPORT.FIELD_IN', names())}</h3>
              <span />
              <h3>{text('IMPORT.COLUMN_IN_FILE')}</h3>
            </div>
            {fields$.getValue().map(renderMatch)}
            {mayAddFields && (
              <Button kind="quiet" icon="plus" class="tavrik-import__create" onPress={createField}>
                {text('IMPORT.CREATE_FIELD')}
              </Button>
            )}
          </div>
        )}
        <p class="ui-field__hint">{text('IMPORT.WHICH_FIELDS')}</p>
      </div>
    )
    /** Such as that of a field for files, which no other file can fill. */
    function nameLeftOut(): string {
      const taken = new Set<SheetColumn>(matched$.getValue().map(({ column }) => column))
      const left = columns$.getValue().filter(column => !taken.has(column) && column.cells.some(Boolean))
      return joinNames(left.map(({ name }) => shorten(name, 40)))
    }
    const write = ({ element, column, values }: ImportedField, row: number): string => {
      const value = values[row]
      if (!value) return ''
      const isWritten = ['Number', 'Date'].includes(typeNameOf(element))
      return isWritten ? writeElement(templates, element, value as ListEntry) : (column.cells[row] ?? '')
    }
    const renderPreview = () => {
      const entries = entries$.getValue()
      const filled = importing.filled$.getValue()
      const failed = failed$.getValue()
      const columns = filled.map(
        ({ element }): PreviewColumn => ({
          id: element.uuid,
          name: element.name,
          icon: iconOf(fieldViewOf(element).iconClassNames) ?? 'letter-case',
          kind: element.isPrimary ? 'title' : kindOf(typeNameOf(element)),
        }),
      )
      const titles = fields$.getValue().find(({ isPrimary }) => isPrimary)
      const rows = Array.from({ length: Math.min(shownRows, columns$.getValue()[0]?.cells.length ?? 0) }, (_, row) =>
        filled.map(each => write(each, row)),
      )
      return (
        <section class="tavrik-import__preview" aria-busy={isReading$.getValue()}>
          <header class="ui-bar tavrik-import__bar">
            <h3 class="ui-strong">{text('CSV_IMPORT.PREVIEW_BUTTON')}</h3>
            {entries.length > 0 && (
              <span class="ui-count">{text('ENTRY_COUNT', { ...names(), count: entries.length })}</span>
            )}
          </header>
          {titles && entries.length > 0 && !columns.some(({ id }) => id === titles.uuid) && (
            <div class="tavrik-import__problem">
              <Notice kind="warning">{text('IMPORT.NO_TITLES', { field: titles.name })}</Notice>
            </div>
          )}
          {entries.length > 0 && nameLeftOut() && (
            <div class="tavrik-import__problem">
              <Notice>{text('IMPORT.COLUMNS_LEFT_OUT', { columns: nameLeftOut() })}</Notice>
            </div>
          )}
          {entries.length ? (
            <>
              <PreviewTable columns={columns} rows={rows.filter(row => row.some(Boolean))} />
              {entries.length > shownRows && (
                <p class="tavrik-import__more ui-meta">
                  {text('IMPORT.FIRST_ROWS', { shown: shownRows, count: entries.length })}
                </p>
              )}
            </>
          ) : (
            <Empty
              icon="table-off"
              title={text('IMPORT.NO_PREVIEW')}
              text={
                failed[0]
                  ? text('IMPORT.CHOOSE_OTHER_COLUMN', { ...names(), field: failed[0].element.name })
                  : text('IMPORT.CHOOSE_COLUMNS')
              }
            />
          )}
        </section>
      )
    }

    return () => {
      const { file } = source$.getValue()
      const count = entries$.getValue().length
      return (
        <>
          <DialogHeader
            title={text('CSV_IMPORT.HEADING', names())}
            cancel={text('BUTTONS.CANCEL')}
            submit={
              <Button
                kind="primary"
                disabled={!count || isReading$.getValue()}
                onPress={() => void $dialog.submit('import-entries')}
              >
                {count ? text('IMPORT.IMPORT_COUNT', { ...names(), count }) : text('IMPORT.IMPORT')}
              </Button>
            }
          />
          <div class="tavrik-import">
            {file ? (
              <div class="ui-split">
                {renderSettings(file)}
                {renderPreview()}
              </div>
            ) : (
              <div class="tavrik-import__file">
                <FilesSelect accept={csvTypes} allowImages={false} onFilesSelected={take} />
                <p class="ui-field__hint">{text('IMPORT.WHICH_FIELDS')}</p>
              </div>
            )}
          </div>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CSVEntriesImportDialog: typeof CSVEntriesImportDialog
  }
}
