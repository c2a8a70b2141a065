/**
 * Copies cells as text, and beside it as what they hold: back in the same field a date keeps its end, a person stays
 * that person. Other texts are read as if somebody typed them.
 */
import { isEqual, mapKeys, mapValues } from 'es-toolkit'
import {
  type FieldView,
  fieldViewOf,
  getCopiedText,
  makeReadableColumns,
  type ReadCells,
  readValue,
} from '#client/controls'
import { carryOut, insertTextAtCaretPosition, isTextField, peek, type Scope, type Stop, text } from '#client/core'
import { nameInSentence } from '#client/lists'
import { copyText } from '#client/rich-text/clipboard'
import { markOfPasted, pastedFiles } from '#client/ui'
import { type CellAddress, emptyValues, pickValues } from '#client/viewModi/framework'
import type { EntryValues, ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { isElementStage, isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { hasFormats } from '#shared/exchange/write-values'
import { findCurrencyFormat, fitNumberToField } from '#shared/text/numbers'
import {
  copiedValuesType,
  countCopiedCells,
  holdsCells,
  normalizeLineEnds,
  splitPastedCells,
  writeCopiedCells,
} from '#shared/text/pasted-lines'
import { rootGroupKey } from './groups'
import { type LeftText, makeLeftOutNotice } from './left-out'
import { offerNewLabels } from './pasted-labels'
import type { TableController } from './table-controller'

const typableDialogs: readonly FieldView['dialog'][] = ['date', 'persons', 'categories']
/** Its dialog begins with a field that takes a text. */
const isTypedInDialog = (element: ListElement) =>
  typableDialogs.includes(fieldViewOf(element).dialog) ||
  element.elementcategory === elementcategoriesByName.References.id

interface PastedColumn {
  /** None to the right of the last column. */
  element: ListElement | undefined
  cells: readonly string[]
  read: ReadCells | undefined
}

interface CopiedValues {
  elementUuid: string
  type: FieldTypeName
  /** Its code, where they are amounts. */
  currency?: string | undefined
  /** One for each cell. */
  values: readonly NewEntry[]
}

type Pasting = Pick<ClipboardEvent, 'target' | 'preventDefault'> & {
  clipboardData: Pick<DataTransfer, 'getData'> | null
}

const hasUsualStage = ({ businessData }: ListElement) =>
  ((businessData?.categories ?? []) as readonly number[]).length > 0

/** A text with headings would lose them. */
export function hasForm(entry: ListEntry, element: ListElement): boolean {
  const text = readValue(entry, element, 'text')
  const type = readValue(entry, element, 'textType') ?? 'plain'
  return type === 'html' ? hasFormats(text ?? '') : type !== 'plain' && Boolean(text)
}

function parseCopied(text: string): Partial<CopiedValues> {
  try {
    return Object(JSON.parse(text))
  } catch {
    return {}
  }
}
/**
 * Numbers and days are the same in another field, however its texts would be read, and so is a text with its formats where
 * these are shown. Other texts also tell what they lose there.
 */
function canTakeOver(
  { type, currency, values = [], elementUuid }: Partial<CopiedValues>,
  element: ListElement,
): boolean {
  if (type !== typeNameOf(element)) return false
  if (type === 'Date') return true
  const isFormatted = (each: unknown) => Object(each)[`${elementUuid}_textType`] === 'html'
  if (type === 'Textfield') return element.businessData?.textType === 'html' && values.some(isFormatted)
  const own = findCurrencyFormat(element)?.code
  const numbers = values.map(each => Object(each)[`${elementUuid}_number`])
  return (
    type === 'Number' &&
    (!currency || !own || currency === own) &&
    numbers.every(number => typeof number !== 'number' || fitNumberToField(number, element) === number)
  )
}
/** Any page can write to the clipboard: only values that this very field could hold count. */
export function readCopiedValues(text: string, element: ListElement): readonly NewEntry[] {
  const copied = parseCopied(text)
  const { elementUuid = '', values } = copied
  if (!Array.isArray(values) || (elementUuid !== element.uuid && !canTakeOver(copied, element))) return []
  const nameOf = (key: string) => key.replace(elementUuid, element.uuid)
  return values
    .map(each =>
      pickValues(
        mapKeys(Object(each), (_, key) => nameOf(String(key))),
        element,
      ),
    )
    .filter(each => Object.keys(each).length > 0)
}

/** Also whole rows, for those that came too late for the table. */
const textsOf = (pasted: readonly string[][]) => [...pasted.flat(), ...pasted.map(texts => texts.join(' '))]

/** The first entry to which the paste gives something new, with what it had there. */
function findChanged(changes: readonly { entry: ListEntry; values: NewEntry }[]) {
  for (const { entry, values } of changes) {
    const before = mapValues(values, (_, name) => entry[name as keyof EntryValues] ?? null) as NewEntry
    if (!isEqual(before, values)) return { uuid: entry.uuid, before }
  }
  return undefined
}

/** For the table's scroll container. */
export const withClipboard =
  (scope: Scope, { cells, cellContext$, list$, newEntries, rights }: TableController) =>
  (table: HTMLElement): Stop => {
    const store = scope.service('TavrikStore')
    const toasts = scope.service('ToastService')
    const tellWhatIsLeft = makeLeftOutNotice(scope, list$)
    const selected = (): { element: ListElement; entries: readonly ListEntry[] } | undefined => {
      const range = peek(cells.range$)
      const element = range ? cells.findElement(range.columnKey) : undefined
      if (!range || !element || peek(cells.typing.isEditing$)) return undefined
      const entries = cells.entriesInRange()
      return entries.length ? { element, entries } : undefined
    }

    /** Browsers copy only where a text is selected, and the field of a resting cell is empty. */
    function offerText({ target, key, ctrlKey, metaKey }: KeyboardEvent): void {
      const field = target as HTMLInputElement
      if (!(ctrlKey || metaKey) || key.toLowerCase() !== 'c' || field.value !== '' || !selected()) return
      field.value = ' '
      field.select()
      scope.after(0, () => {
        if (field.value === ' ') field.value = ''
      })
    }
    function copy(event: ClipboardEvent): void {
      const { element, entries } = selected() ?? {}
      if (!element || !entries || !event.clipboardData) return
      event.preventDefault()
      const context = peek(cellContext$)
      const copied: CopiedValues = {
        elementUuid: element.uuid,
        type: typeNameOf(element),
        currency: findCurrencyFormat(element)?.code,
        // What was never filled is copied as empty, too.
        values: entries.map(entry => ({ ...emptyValues(element), ...pickValues(entry, element) })),
      }
      const texts = entries.map(entry => getCopiedText({ entry, element, context }))
      event.clipboardData.setData('text/plain', texts.length > 1 ? writeCopiedCells(texts) : (texts[0] ?? ''))
      const [entry, ...others] = entries
      if (entry && !others.length && readValue(entry, element, 'textType') === 'html')
        copyText(event.clipboardData, readValue(entry, element, 'text') ?? '')
      event.clipboardData.setData(copiedValuesType, JSON.stringify(copied))
    }

    /** A press on a label has opened its dialog, whose search holds nothing to copy: the cell below it is meant. */
    const isOverCell = ({ target }: Event) =>
      cells.typing.isDialogOpen() &&
      target instanceof HTMLInputElement &&
      !table.contains(target) &&
      !target.value.trim()
    /** A press on entries has opened a panel that shows them, and nothing in it is selected. */
    let isPanelCopied = false
    function offerPanel({ target, key, ctrlKey, metaKey }: KeyboardEvent): void {
      const texts = document.getSelection()
      if (!(ctrlKey || metaKey) || key.toLowerCase() !== 'c' || !texts?.isCollapsed || !selected()) return
      texts.selectAllChildren(target as Element)
      isPanelCopied = true
      scope.after(0, () => {
        texts.removeAllRanges()
        isPanelCopied = false
      })
    }

    /** Files are for their cell, whether its panel is open, on its way or not wanted. Answers whether it takes them. */
    function takeFiles(event: ClipboardEvent): boolean {
      const files = pastedFiles(event)
      const { element, entries: [entry, ...others] = [] } = selected() ?? {}
      const isForFiles = element?.elementcategory === elementcategoriesByName.Files.id
      if (!files.length || !isForFiles || !entry || others.length || !peek(rights.canEdit$)) return false
      event.preventDefault()
      // Whoever waits for files on the whole page is not meant.
      event.stopImmediatePropagation()
      const place = { listId: entry.listId, entryUUID: entry.uuid, elementUUID: element.uuid }
      carryOut(
        scope.service('TavrikFileUploadService').uploadFilesForEntry({ ...place, files, manualErrorHandling: false }),
      )
      return true
    }
    /** A press on a date or a label has opened its dialog, whose field takes one text: more cells are for the table. */
    function pasteBehindDialog(event: ClipboardEvent): void {
      const { target, clipboardData } = event
      if (cells.typing.isAtPanel(target) && takeFiles(event)) return
      if (clipboardData && cells.typing.isAtPanel(target)) return void leaveDialog(event, clipboardData)
      if (!clipboardData || !(target instanceof HTMLInputElement) || table.contains(target)) return
      if (isOneCell(splitPasted(clipboardData, undefined))) return
      leaveDialog(event, clipboardData)
    }
    /** It would come up over what was pasted, and hold what stood there before. */
    function pasteBeforeDialog(event: ClipboardEvent): void {
      const { clipboardData } = event
      if (takeFiles(event) || !clipboardData) return
      // A text has a place for files, but no cell has.
      if (pastedFiles(event).length && cells.typing.isDialogOnItsWay()) {
        event.preventDefault()
        insertTextAtCaretPosition(markOfPasted(clipboardData))
      } else if (!leaveDialog(event, clipboardData)) paste(event)
    }
    /** Answers whether the paste waits until that is closed. */
    function leaveDialog(event: ClipboardEvent, clipboardData: DataTransfer): boolean {
      // The clipboard can be read only now.
      const texts = new Map(
        ['text/plain', 'text/html', copiedValuesType].map(type => [type, clipboardData.getData(type)]),
      )
      const goOn = () =>
        paste({
          target: document.activeElement,
          clipboardData: { getData: type => texts.get(type) ?? '' },
          preventDefault: () => {},
        })
      const isLeft = cells.typing.leaveDialog(event.target, goOn)
      if (isLeft) event.preventDefault()
      return isLeft
    }
    const isOneCell = (pasted: readonly string[][]) => pasted.length === 1 && pasted[0]?.length === 1
    /** Lines that are no cells stay together where the field holds lines. */
    function splitPasted(clipboardData: Pick<DataTransfer, 'getData'>, element: ListElement | undefined): string[][] {
      const pasted = clipboardData.getData('text/plain')
      const holdsLines = element && typeNameOf(element) === 'Textfield'
      const count = countCopiedCells(clipboardData)
      // The text of one cell may hold a table, and would overwrite what stands below it in any field.
      const isOneText = count ? count === 1 && element : holdsLines && !holdsCells(clipboardData)
      return isOneText ? [[normalizeLineEnds(pasted).trim()]] : splitPastedCells(pasted)
    }
    function paste(event: Pasting): void {
      const range = peek(cells.range$)
      const row = range && cells.findRow(range.rowKey)
      const { clipboardData } = event
      if (!range || !clipboardData) return
      // A press beside a dialog that has only just opened leaves that open, and its cell selected, but takes the focus.
      if (cells.typing.isDialogOpen() && !isTextField(event.target)) return
      if (row?.type === 'addEntryRow') {
        const lines = splitPasted(clipboardData, undefined)
        const isEmpty = (event.target as HTMLInputElement).value === ''
        if (isOneCell(lines) || !isEmpty || !peek(rights.canCreate$)) return
        event.preventDefault()
        carryOut(createEntries(range, row.groupKey, lines))
        return
      }
      const pasted = splitPasted(clipboardData, cells.findElement(range.columnKey))
      // A line of an editor would join them.
      const isOneLine = isOneCell(pasted) && !pasted[0]?.[0]?.includes('\n')
      if (!peek(rights.canEdit$)) return
      // A press on a text begins to change it, with all of it selected: cells take its place, and more beside it.
      const { selectionStart, selectionEnd, value } = event.target as HTMLInputElement
      const isAllSelected = selectionStart === 0 && selectionEnd === value.length
      const { rowKey, columnKey } = range
      if (peek(cells.typing.isEditing$) && (isOneLine || !isAllSelected || !cells.typing.select({ rowKey, columnKey })))
        return
      const { element, entries = [] } = selected() ?? {}
      if (!element) return
      const copied = readCopiedValues(clipboardData.getData(copiedValuesType), element)
      // A single text goes into the editor of a single cell, where it can be corrected.
      const hasEditor = fieldViewOf(element).line !== undefined && entries.length < 2
      const isTyped = (hasEditor && pasted[0]?.[0] !== '') || isEntryValueReadOnlyForElement(element)
      const isNothing = !clipboardData.getData('text/plain') && !countCopiedCells(clipboardData)
      if (!copied.length && isOneLine && (isTyped || isNothing)) return
      event.preventDefault()
      // Down from the first cell, and over and over where more are selected than were copied.
      const count = Math.max(copied.length || pasted.length, entries.length)
      const targets = cells.entriesInRange(count)
      if (copied.length) {
        if (isEntryValueReadOnlyForElement(element)) return
        const changes = targets.map((entry, index) => ({ entry, values: copied[index % copied.length] as NewEntry }))
        return void save(changes)
      }
      const opensDialog = isOneLine && isTypedInDialog(element)
      const below = pasted.slice(targets.length)
      const addBelow = async () =>
        canAdd(columnKey) && createEntries(range, row?.groupKey ?? rootGroupKey, below, false)
      void fill(targets, pasted, columnKey, {
        addBelow,
        ...(opensDialog && { field: event.target as HTMLInputElement }),
      })
    }
    /** Rows of a spreadsheet that find no row below the last one can be new entries, if they say how these are called. */
    const canAdd = (columnKey: string) => cells.findElement(columnKey)?.isPrimary === true && peek(rights.canCreate$)

    /** `field`: a single text that its cell can't take is typed there, so that its dialog begins with it. */
    async function fill(
      targets: readonly ListEntry[],
      pasted: readonly string[][],
      columnKey: string,
      { field, addBelow }: { field?: HTMLInputElement; addBelow(): Promise<boolean> },
    ): Promise<void> {
      // A dialog offers to add what is typed there.
      const columns = await readColumns(pasted, columnKey, field ? 0 : targets.length)
      const read = targets.map((entry, index) => ({
        entry,
        ...readRow(columns, index % pasted.length, entry, 'clears'),
      }))
      const left = read.flatMap(({ rest }) => rest)
      const saving = save(read.filter(({ values }) => Object.keys(values).length > 0))
      if (field && left[0] && field === document.activeElement && field.value === '') {
        field.value = left[0].text.trim()
        field.dispatchEvent(new InputEvent('input', { bubbles: true }))
        return
      }
      // What was there before must not pass for the paste taken back.
      await saving
      const below = pasted.slice(targets.length)
      const isAdded = below.length > 0 && (await addBelow())
      tellWhatIsLeft({
        texts: textsOf(pasted),
        left: [...left, ...(isAdded ? [] : below.map(texts => ({ text: texts.join(' ') })))],
        entry: findChanged(read),
      })
    }

    const fieldAt = (columnKey: string, index: number): ListElement | undefined => {
      const { columnKeys } = cells.layout()
      const key = columnKeys[columnKeys.indexOf(columnKey) + index]
      return key === undefined ? undefined : cells.findElement(key)
    }
    /** `rowCount`: so many rows bring new labels with them. */
    async function readColumns(
      pasted: readonly string[][],
      columnKey: string,
      rowCount: number,
    ): Promise<readonly PastedColumn[]> {
      const width = Math.max(...pasted.map(({ length }) => length))
      const columns = Array.from({ length: width }, (_, index) => ({
        element: fieldAt(columnKey, index),
        cells: pasted.map(row => row[index] ?? ''),
      }))
      const labelled = columns.flatMap(({ element, cells }) =>
        element ? { element, texts: cells.slice(0, rowCount) } : [],
      )
      const fields = await offerNewLabels(scope, peek(list$).id, labelled)
      return Promise.all(
        makeReadableColumns(scope, columns, { isSeen: true }).map(async ({ element, cells, readFor }) => {
          const read = element && (await readFor(fields.get(element.uuid) ?? element))
          return { element, cells, read }
        }),
      )
    }

    /**
     * What a row gives an entry. Empty cells clear those that are there, as in a spreadsheet, but for the stage: without one a
     * task would leave its board.
     */
    function readRow(columns: readonly PastedColumn[], row: number, entry: ListEntry, ofEmpty: 'clears' | 'leaves') {
      const values: NewEntry = {}
      const rest: LeftText[] = []
      /** Fields that are to hold something else than their group. A task needs some stage: its field's usual one, if there is any. */
      const unread: string[] = []
      for (const { element, cells, read } of columns) {
        const pasted = cells[row] ?? ''
        if (element && isEntryValueReadOnlyForElement(element)) continue
        if (!pasted.trim()) {
          if (element && ofEmpty === 'clears' && !isElementStage(element)) Object.assign(values, emptyValues(element))
          continue
        }
        const cell = element && { entryUuid: entry.uuid, elementUuid: element.uuid }
        const value = element && !hasForm(entry, element) ? read?.values[row] : undefined
        if (value) {
          Object.assign(values, value)
          const context = peek(cellContext$)
          const loss = element && fieldViewOf(element).line?.explainLoss?.(pasted.trim(), { entry, element, context })
          if (loss) rest.push({ text: pasted, loss, cell })
        } else if (element) {
          if (!isElementStage(element) || hasUsualStage(element)) unread.push(element.uuid)
          const isPerson = fieldViewOf(element).dialog === 'persons' && !read?.isUnsure
          rest.push({ text: pasted, isPerson, cell })
        } else rest.push({ text: pasted, isBeside: true })
      }
      return { values, rest, unread }
    }
    /**
     * Of each row one. Other views ask the same before they make entries of pasted lines. Answers whether there are any now.
     */
    async function createEntries(
      { rowKey, columnKey }: CellAddress,
      groupKey: string,
      pasted: string[][],
      /** Whoever declines goes on editing what they pasted. */
      isOpen = true,
    ): Promise<boolean> {
      const rows = pasted.filter(texts => texts.some(each => each.trim()))
      const { length: count } = rows
      const nameOf = (amount: number) => nameInSentence(peek(list$), amount)
      const isWanted =
        count === 1 ||
        (await scope.service('TavrikConfirmService').confirmAsBoolean({
          title: text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.TITLE', { count }),
          text: text('ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.QUESTION', { count, name: nameOf(2) }),
          okButtonText: text('ADD_ENTRY_CONTROL.CREATE_ENTRIES', { count, name: nameOf(count) }),
          okButtonClass: 'tavrik-button--primary',
          cancelButtonText: text(isOpen ? 'ADD_ENTRY_CONTROL.PASTE_LINES_CONFIRMATION.EDIT' : 'BUTTONS.CANCEL'),
        }))
      if (!isWanted) {
        if (isOpen) cells.typing.edit({ rowKey, columnKey }, pasted.flat().join(' '))
        return false
      }
      const columns = await readColumns(rows, columnKey, rows.length)
      const entry = newEntries.nextIn(groupKey)
      const read = rows.map((_, row) => readRow(columns, row, entry, 'leaves'))
      const all = read.map(({ values }) => values)
      const otherwise = read.map(({ unread }) => unread)
      const uuids = await newEntries.createAll(groupKey, all, otherwise)
      const left = read.flatMap(({ rest }, index) =>
        rest.map(each => (each.cell ? { ...each, cell: { ...each.cell, entryUuid: uuids[index] ?? '' } } : each)),
      )
      const uuid = uuids.at(-1)
      tellWhatIsLeft({ texts: textsOf(rows), left, entry: uuid === undefined ? undefined : { uuid } })
      return true
    }
    /** One undo takes all of it back. */
    async function save(changes: readonly { entry: ListEntry; values: NewEntry }[]): Promise<void> {
      const [only] = changes
      if (only && changes.length === 1) return void (await peek(cellContext$).save(only.entry, only.values))
      try {
        await store.dispatchTogether(
          changes.map(({ entry, values }) => {
            const seen = mapValues(values, (_, name) => entry[name] ?? null) as EntryValues
            return store.entry({ listId: entry.listId, uuid: entry.uuid }).update({ ...values, seen })
          }),
          { isDivisible: true },
        )
      } catch (error) {
        console.error('What was pasted was not saved', error)
        toasts.error(text('CONTROLS.NOT_SAVED'), { message: text('CONTROLS.IS_AS_BEFORE') })
      }
    }
    const stops = [
      scope.listen<KeyboardEvent>(table, 'keydown', offerText),
      scope.listen<ClipboardEvent>(table, 'copy', copy),
      scope.listen<ClipboardEvent>(table, 'paste', pasteBeforeDialog),
      scope.listen<KeyboardEvent>(document, 'keydown', event => {
        if (isOverCell(event)) offerText(event)
        else if (cells.typing.isAtPanel(event.target)) offerPanel(event)
      }),
      scope.listen<ClipboardEvent>(document, 'copy', event => (isPanelCopied || isOverCell(event)) && copy(event)),
      scope.listen<ClipboardEvent>(document, 'paste', pasteBehindDialog),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }
