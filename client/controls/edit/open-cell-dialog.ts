import { ObservableValue, type Scope, tavrikIsOnMobile } from '#client/core'
import type { List } from '#contract/lists'
import { getCategories } from '../categories/find-categories'
import { makeDateEditing } from '../date/date-editing'
import { type CellProps, readValue, valuesFor } from '../field-view'
import { fieldViewOf } from '../field-views'
import { loadElementControlRows } from '../rows/element-control-rows'
import { uploadIntoText } from '../text/upload-into-text'

export interface CellDialogParameters {
  list: List
  cell: CellProps
  /** The dialog stands over it. */
  toggleElement: Element
  /** Whether somebody has begun to type what they look for. Asked as the dialog is drawn, since they type until then. */
  isTyped?: () => boolean
  /** Told before what the user chose is saved. */
  onToggle?: (change: { isOpen: boolean }) => void
  isStillWanted?: () => boolean
  /** Answers whether Tab leads on to the next cell, behind a value that is saved then. */
  onTab?: () => boolean
}

/**
 * Changes a value that no line can hold, in the dialog of its type. Settles when that is closed and saved; rejects when
 * the person takes it back.
 */
export async function openCellDialog(
  scope: Scope,
  { list, cell, toggleElement, isTyped, onToggle, isStillWanted, onTab }: CellDialogParameters,
): Promise<unknown> {
  const dialogs = scope.service('TavrikUiDialogService')
  const { element, entry, context } = cell
  const over = { mode: 'dropdown', toggleElement, coverUpToggleElement: true, onToggle, isStillWanted } as const
  const { dialog } = fieldViewOf(element)
  if (dialog === 'date') {
    const editing = makeDateEditing(scope)
    const result = await editing.createDialog(cell, onTab).open(over)
    return result && editing.save(cell, result)
  }
  if (dialog === 'categories') {
    const listElement$ = ObservableValue(element)
    const input = {
      list$: ObservableValue(list),
      listElement$,
      initial: getCategories(cell),
      onTab,
      leadsOn: Boolean(onTab),
    }
    const categories = await dialogs.show('SelectCategoriesDialog', input, over)
    const seen = valuesFor(element, { categories: readValue(entry, element, 'categories') ?? [] })
    return categories ? context.save(entry, { ...valuesFor(element, { categories }), seen }) : null
  }
  if (dialog === 'persons') return dialogs.show('PersonsElementControlDialog', { list, element, entry, onTab }, over)
  if (dialog === 'text') {
    const text = readValue(entry, element, 'text') ?? ''
    const textType = readValue(entry, element, 'textType')
    const upload = uploadIntoText(scope, () => entry)
    const input = { title: element.name, text, textType, upload, list, listEntry: entry, onTab }
    const mode = tavrikIsOnMobile ? { mode: 'modal' as const, onToggle, isStillWanted } : over
    const edited = await dialogs.show('RichTextEditorDialog', input as never, mode)
    upload.settle(edited?.text ?? text)
    if (!edited) return null
    const changes = {
      ...(edited.text !== text && { text: edited.text }),
      ...(edited.textType !== textType && { textType: edited.textType }),
    }
    const seen = !changes.textType && { seen: valuesFor(element, { text }) }
    return Object.keys(changes).length ? context.save(entry, { ...valuesFor(element, changes), ...seen }) : null
  }
  // A dialog gives the focus to the field that it begins with.
  await loadElementControlRows([element])
  // It may hold none, and a paste is for the cell then. What is typed waits there already.
  return dialogs.show('ElementControlDialog', { list, element, entry, isTyped, onTab }, { ...over, bringsField: false })
}
