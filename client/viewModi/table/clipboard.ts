/**
 * Copies cells as text, and beside it as what they hold: back in the same field a date keeps its end, a person stays
 * that person. Other texts are read as if somebody typed them.
 */
import { fieldViewOf } from '#client/controls'
import { peek, type Scope, type Stop, text } from '#client/core'
import { pickValues } from '#client/viewModi/framework'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import type { TableController } from './table-controller'

const valuesType = 'application/x-tavrik-values+json'
interface CopiedValues {
  elementUuid: string
  /** One for each cell. */
  values: readonly NewEntry[]
}

/** Any page can write to the clipboard: only values that this very field could hold count. */
export function readCopiedValues(text: string, element: ListElement): readonly NewEntry[] {
  try {
    const { elementUuid, values } = JSON.parse(text) as Partial<CopiedValues>
    if (elementUuid !== element.uuid || !Array.isArray(values)) return []
    return values.map(each => pickValues(Object(each), element)).filter(each => Object.keys(each).length > 0)
  } catch {
    return []
  }
}

/** For the table's scroll container. */
export const withClipboard =
  (scope: Scope, { cells, cellContext$, rights }: TableController) =>
  (table: HTMLElement): Stop => {
    const store = scope.service('TavrikStore')
    const toasts = scope.service('ToastService')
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
        values: entries.map(entry => pickValues(entry, element)),
      }
      const texts = entries.map(entry => fieldViewOf(element).text({ entry, element, context }))
      event.clipboardData.setData('text/plain', texts.join('\n'))
      event.clipboardData.setData(valuesType, JSON.stringify(copied))
    }

    function paste(event: ClipboardEvent): void {
      const { element, entries = [] } = selected() ?? {}
      const { clipboardData } = event
      if (!element || !clipboardData || !peek(rights.canEdit$) || isEntryValueReadOnlyForElement(element)) return
      const context = peek(cellContext$)
      const copied = readCopiedValues(clipboardData.getData(valuesType), element)
      const lines = clipboardData
        .getData('text/plain')
        .replace(/\r?\n$/, '')
        .split(/\r?\n/)
      const { line } = fieldViewOf(element)
      // A single text goes into the editor, where it can be corrected.
      if (!copied.length && (!line || lines.length < 2)) return
      event.preventDefault()
      // Down from the first cell, and over and over where more are selected than were copied.
      const count = Math.max(copied.length || lines.length, entries.length)
      const changes = cells.entriesInRange(count).flatMap((entry, index) => {
        const read = () => line?.read(lines[index % lines.length] ?? '', { entry, element, context })
        const values = copied.length ? copied[index % copied.length] : read()
        return values && !('error' in values) ? [{ entry, values }] : []
      })
      void save(changes)
    }
    /** One undo takes all of it back. */
    async function save(changes: readonly { entry: ListEntry; values: NewEntry }[]): Promise<void> {
      const [only] = changes
      if (only && changes.length === 1) return void (await peek(cellContext$).save(only.entry, only.values))
      try {
        await store.runInTransaction(async ({ transactionId }) => {
          for (const { entry, values } of changes)
            await store.dispatch(store.entry({ listId: entry.listId, uuid: entry.uuid }).update(values), {
              transactionId,
            })
        })
      } catch (error) {
        console.error('What was pasted was not saved', error)
        toasts.error(text('CONTROLS.NOT_SAVED'), { message: text('CONTROLS.IS_AS_BEFORE') })
      }
    }
    const stops = [
      scope.listen<KeyboardEvent>(table, 'keydown', offerText),
      scope.listen<ClipboardEvent>(table, 'copy', copy),
      scope.listen<ClipboardEvent>(table, 'paste', paste),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }
