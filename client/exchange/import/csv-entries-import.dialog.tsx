import './import.css'
import { uniq } from 'es-toolkit'
import {
  addLabels,
  fieldViewOf,
  findNewLabels,
  loadEntryFinder,
  loadPeopleFinder,
  takesNamesOfEntries,
  writeElement,
} from '#client/controls'
import { directive, joinNames, keepTrying, ObservableValue, peek, TavrikCSVService, text } from '#client/core'
import { describeError, offerUndo } from '#client/shell'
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
import type { ListEntry, NewEntry } from '#contract/entries'
import { exchangeLimits } from '#contract/list-exchange'
import type { ListElement } from '#contract/lists'
import { TavrikElementcategories as elementcategories } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { findNotation, notationOf } from '#shared/exchange/find-notation'
import { joinTimes } from '#shared/exchange/join-times'
import type { FindPeople } from '#shared/exchange/people'
import { readColumn } from '#shared/exchange/read-column'
import { canFillFromFile, type FieldColumn, type FindEntries, readForField } from '#shared/exchange/read-for-field'
import { withoutTitleLines } from '#shared/exchange/title-lines'
import type { ReadingNotation } from '#shared/exchange/write-values'
import { textEllipsis } from '#shared/formats/entries'
import { holdsWholeNumbers } from '#shared/text/numbers'
import { shorten } from '#shared/text/shorten'
import { createUUID } from '#shared/utils/random'
import { findColumns, type Matching, makeEntries, matchByName } from './match-columns'
import { kindOf, type PreviewColumn, PreviewTable } from './preview-table'
import { csvTypes, readCsvFile } from './read-csv-file'

const shownRows = 50
const maxNamedCells = 3

/** What can be done about a column stands below its field, and long lists begin with others. */
const comesIntoView = directive<HTMLElement>(element => {
  element.scrollIntoView({ block: 'nearest' })
  return undefined
})

/** As an import into a new list does it: the time beside a day becomes its time. */
function withJoinedTimes(
  rows: readonly (readonly string[])[],
  notation: ReadingNotation,
): readonly (readonly string[])[] {
  const [names = [], ...lines] = rows
  const columns = names.map((name, place) => ({ name, cells: lines.map(line => line[place] ?? '') }))
  const joined = joinTimes(columns, cells => readColumn(cells, findNotation([cells], notation)))
  if (joined.length === columns.length) return rows
  return [joined.map(({ name }) => name), ...lines.map((_, row) => joined.map(({ cells }) => cells[row] ?? ''))]
}

/** The rows of a file as new entries of a list that is there. All of them are one change, and one undo takes them back. */
export const CSVEntriesImportDialog = defineDialog<{ listId: number }, readonly ListEntry[]>(
  'CSVEntriesImportDialog',
  { size: 'extra-large', isForm: true, isWizard: true, submitOnEnter: false },
  ({ listId$ }, scope, $dialog) => {
    const listId = peek(listId$)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const templates = scope.service('ElementsTextTemplates')
    const authentication = scope.service('AuthenticationService')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const delimiters = TavrikCSVService.getParseDelimiters()

    const file$ = ObservableValue<File | undefined>(undefined)
    const delimiter$ = ObservableValue<string | null>(null)
    const hasHeader$ = ObservableValue(true)
    const given$ = ObservableValue<readonly (readonly string[])[]>([])
    const foundDelimiter$ = ObservableValue<string | undefined>(undefined)
    const problem$ = ObservableValue<string | undefined>(undefined)
    const isReading$ = ObservableValue(false)
    const elements$ = ObservableValue<readonly ListElement[]>([])
    const chosen$ = ObservableValue<Matching>({})

    const getOwnNotation = () =>
      notationOf({ settings: authentication.getUserSettings(), timezone: authentication.getTimezone() })

    const elements = store.elements({ listId })
    keepTrying(scope, () => elements.load().then(loaded => elements$.setValue(loaded)))()
    scope.own(elements.subscribe(({ elements: changed }) => elements$.setValue(changed)))

    const rows$ = scope.ComputedObservableValue(
      () => (hasHeader$.getValue() ? withJoinedTimes(given$.getValue(), getOwnNotation()) : given$.getValue()),
      { distinctUntilChanged: true },
    )
    const fields$ = scope.ComputedObservableValue(() => elements$.getValue().filter(canFillFromFile))
    const columns$ = scope.ComputedObservableValue(() =>
      findColumns(rows$.getValue(), hasHeader$.getValue(), number =>
        text('ORGANIZATION_USER_IMPORT_COLUMN', { number }),
      ),
    )
    const matching$ = scope.ComputedObservableValue(() =>
      matchByName(columns$.getValue(), fields$.getValue(), chosen$.getValue()),
    )
    const cells$ = scope.ComputedObservableValue(() => rows$.getValue().slice(hasHeader$.getValue() ? 1 : 0))
    const notation$ = scope.ComputedObservableValue(() => {
      const columns = columns$.getValue().map((_, place) => cells$.getValue().map(row => row[place] ?? ''))
      return findNotation(columns, getOwnNotation(), foundDelimiter$.getValue())
    })
    const nobody: FindPeople = () => undefined
    const cellsOfPeople$ = scope.ComputedObservableValue(
      () => {
        const places = fields$.getValue().flatMap(field => {
          const place = typeNameOf(field) === 'Persons' ? matching$.getValue()[field.uuid] : undefined
          return place ?? []
        })
        return cells$.getValue().flatMap(row => places.map(place => row[place] ?? ''))
      },
      { distinctUntilChanged: true },
    )
    const findPeople$ = scope.AsyncComputedObservableValue(
      [cellsOfPeople$],
      cells => (cells.some(Boolean) ? loadPeopleFinder(store, listId, cells).catch(() => nobody) : nobody),
      nobody,
    )

    const cellsOfEntries$ = scope.ComputedObservableValue(
      () =>
        fields$.getValue().flatMap(element => {
          const place = takesNamesOfEntries(element) ? matching$.getValue()[element.uuid] : undefined
          return place == null ? [] : [{ element, texts: cells$.getValue().map(row => row[place] ?? '') }]
        }),
      { distinctUntilChanged: true },
    )
    const noFinders: ReadonlyMap<string, FindEntries> = new Map()
    const entryFinders$ = scope.AsyncComputedObservableValue(
      [cellsOfEntries$],
      async columns =>
        new Map(
          await Promise.all(
            columns.map(async ({ element, texts }) => {
              const find: FindEntries = await loadEntryFinder(scope, element, texts).catch(() => () => undefined)
              return [element.uuid, find] as const
            }),
          ),
        ),
      noFinders,
    )

    /** Each column is read once for a field, however often others are chosen. */
    let read = new Map<string, { element: ListElement; column: FieldColumn }>()
    const sources = [cells$, findPeople$, entryFinders$, notation$] as const
    for (const source$ of sources) scope.own(source$.onChange(() => (read = new Map())))
    function readFor(element: ListElement, index: number): FieldColumn {
      const key = `${element.uuid}/${index}`
      const known = read.get(key)
      if (known?.element === element) return known.column
      const cells = peek(cells$).map(row => row[index] ?? '')
      const column = readForField(cells, {
        element,
        notation: peek(notation$),
        findPeople: peek(findPeople$),
        findEntries: peek(entryFinders$).get(element.uuid),
      })
      read.set(key, { element, column })
      return column
    }
    const filled$ = scope.ComputedObservableValue(() => {
      // Read anew when any of these changes.
      for (const source$ of sources) source$.getValue()
      return fields$.getValue().flatMap(element => {
        const index = matching$.getValue()[element.uuid]
        return index == null || index >= columns$.getValue().length
          ? []
          : [{ uuid: element.uuid, element, index, column: readFor(element, index) }]
      })
    })
    /** Columns whose unreadable cells are to stay empty: one new customer would keep all others from their orders. */
    const leftEmpty$ = ObservableValue<readonly string[]>([])
    const nameMatch = ({ uuid, index }: { uuid: string; index: number }) => `${uuid}/${index}`
    const hasFailed = (filled: { uuid: string; index: number; column: FieldColumn }) =>
      filled.column.unread.length > 0 && !leftEmpty$.getValue().includes(nameMatch(filled))
    const failed$ = scope.ComputedObservableValue(() => filled$.getValue().filter(hasFailed))
    const entries$ = scope.ComputedObservableValue((): NewEntry[] =>
      failed$.getValue().length || !filled$.getValue().length
        ? []
        : makeEntries(cells$.getValue().length, filled$.getValue()),
    )

    let reading = 0
    async function parse(): Promise<void> {
      const file = peek(file$)
      if (!file) return
      const turn = ++reading
      isReading$.setValue(true)
      const outcome = await readRows(file, peek(delimiter$)).then(
        read => ({ ...read, problem: undefined }),
        error => ({ rows: [], delimiter: undefined, problem: describeError(TavrikError.from(error)) }),
      )
      // A newer choice has its own answer.
      if (turn !== reading) return
      leftEmpty$.setValue([])
      foundDelimiter$.setValue(outcome.delimiter)
      given$.setValue(outcome.rows)
      problem$.setValue(outcome.problem)
      isReading$.setValue(false)
    }
    function take([file]: readonly unknown[]): void {
      if (!(file instanceof File)) return
      file$.setValue(file)
      void parse()
    }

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
    function nameUnread({ index, column }: { index: number; column: FieldColumn }): string {
      const names = uniq(column.unread.map(row => (cells$.getValue()[row]?.[index] ?? '').trim()))
      const shown = names.slice(0, maxNamedCells).map(name => shorten(name, 40))
      return [...shown, ...(names.length > shown.length ? [textEllipsis] : [])].join(', ')
    }

    /** What follows the error of a column: a field that was just made for it has no labels at all. */
    const renderNewLabels = ({ element, index }: { element: ListElement; index: number }) => {
      const names = findNewLabels({ element, texts: cells$.getValue().map(row => row[index] ?? '') })
      return (
        names.length > 0 &&
        scope.service('UserAccessService').can('UPDATE_LIST_ELEMENT', { listId }) && (
          <Button size="s" icon="plus" onPress={() => addLabels(scope, { listId, element, names })}>
            {text('IMPORT.ADD_LABELS', { count: names.length })}
          </Button>
        )
      )
    }
    const write = (entry: NewEntry, element: ListElement, cell: string): string =>
      ['Number', 'Date'].includes(typeNameOf(element)) ? writeElement(templates, element, entry as ListEntry) : cell

    const renderMatch = (element: ListElement) => {
      const filled = filled$.getValue().find(({ uuid }) => uuid === element.uuid)
      const taken = new Set(filled$.getValue().map(({ index }) => index))
      return (
        <div key={element.uuid} class="tavrik-import__match">
          <span class="tavrik-import__field">
            <Icon name={iconOf(fieldViewOf(element).iconClassNames) ?? 'letter-case'} />
            <span class="ui-truncate" dir="auto">
              {element.name}
            </span>
          </span>
          {filled ? <Icon name="arrow-left" /> : <span />}
          <span class={filled && hasFailed(filled) ? 'tavrik-import__wrong' : undefined}>
            <Select
              label={text('IMPORT.COLUMN_FOR', { field: element.name })}
              value={filled?.index ?? null}
              options={[
                { value: null, title: text('IMPORT.NO_COLUMN') },
                ...columns$.getValue().map(({ index, name }) => ({
                  value: index,
                  title: name,
                  isDisabled: taken.has(index) && index !== filled?.index,
                })),
              ]}
              onChange={(index: number | null) => chosen$.setValue({ ...peek(matching$), [element.uuid]: index })}
            />
          </span>
          {filled && hasFailed(filled) && (
            <div class="tavrik-import__error" ref={failed$.getValue().length === 1 ? comesIntoView : undefined}>
              <p class="ui-field__error" role="alert">
                {text('CSV_PARSE_ROW_FOR_ELEMENT_ERROR_MESSAGE', {
                  rows: filled.column.unread.length,
                  type: holdsWholeNumbers(element) ? 'Integer' : typeNameOf(element),
                })}
              </p>
              <p class="ui-small ui-muted" dir="auto">
                {nameUnread(filled)}
              </p>
              {renderNewLabels(filled)}
              <Button size="s" onPress={() => leftEmpty$.setValue([...peek(leftEmpty$), nameMatch(filled)])}>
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
              value={delimiter$.getValue()}
              options={delimiters.map(({ delimiter, translateId }) => ({ value: delimiter, title: text(translateId) }))}
              onChange={delimiter => {
                delimiter$.setValue(delimiter)
                void parse()
              }}
            />
          </div>
          <Checkbox value$={hasHeader$}>{text('IMPORT.HAS_HEADER')}</Checkbox>
        </div>
        {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
        {rows$.getValue().length > 0 && (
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
      const taken = new Set(filled$.getValue().map(({ index }) => index))
      const isEmpty = (index: number) => cells$.getValue().every(row => !row[index])
      const names = columns$.getValue().flatMap(({ index, name }) => (taken.has(index) || isEmpty(index) ? [] : name))
      return joinNames(names.map(name => shorten(name, 40)))
    }
    const renderPreview = () => {
      const entries = entries$.getValue()
      const filled = filled$.getValue()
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
      const shown = cells$
        .getValue()
        .slice(0, shownRows)
        .map((cells, row) => {
          const values = filled.flatMap(({ uuid, column }) =>
            Object.entries(column.values[row] ?? {}).map(([key, value]) => [`${uuid}_${key}`, value]),
          )
          const entry = Object.fromEntries(values) as NewEntry
          return filled.map(({ element, index, column }) =>
            column.values[row] ? write(entry, element, cells[index] ?? '') : '',
          )
        })
        .filter(row => row.some(Boolean))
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
              <PreviewTable columns={columns} rows={shown} />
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
      const file = file$.getValue()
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

async function readRows(file: File, delimiter: string | null): Promise<{ rows: string[][]; delimiter?: string }> {
  const refuse = (reason: string) => new TavrikError('SPREADSHEET_PARSING_ERROR', reason, reason)
  const { data, errors, delimiter: found } = await TavrikCSVService.parse(await readCsvFile(file), { delimiter })
  // A file of one column has no delimiter that could be found.
  const error = errors.find(({ code }) => code !== 'UndetectableDelimiter')
  if (error) throw refuse(text('ORGANIZATION_USER_IMPORT_COULD_NOT_PARSE_FILE', { row: (error.row ?? 0) + 1 }))
  if (!data.length) throw refuse(text('ORGANIZATION_USER_IMPORT_FILE_IS_EMPTY'))
  const width = data.reduce((widest, row) => Math.max(widest, row.length), 0)
  const { rows, columns, cells } = exchangeLimits
  if (data.length > rows + 1 || width > columns || data.length * width > cells + width)
    throw refuse(text('IMPORT.TOO_MANY_ROWS', { rows, columns, cells }))
  return { rows: withoutTitleLines(data), delimiter: found }
}

declare module '#client/ui' {
  interface Dialogs {
    CSVEntriesImportDialog: typeof CSVEntriesImportDialog
  }
}
