import { mount, type Scope } from '#client/core'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import type { CellContext, CellProps, LineEditor } from '../field-view'
import { fieldViewOf } from '../field-views'
import { LineInput } from './line-input'

export interface EditModeParameters {
  listElement: ListElement
  listEntry: ListEntry
  /** Shows the value. The editor covers it, and moves along with it. */
  domElement: HTMLElement
  /** What somebody typed to begin with. */
  initialInput?: string
  context: CellContext
}

export function canEditInline({
  listElement: element,
  listEntry: entry,
  context,
}: Omit<EditModeParameters, 'domElement' | 'initialInput'>): boolean {
  const { line: editor } = fieldViewOf(element)
  return (
    !context.isReadOnly &&
    !isEntryValueReadOnlyForElement(element) &&
    editor !== undefined &&
    editor.canEdit?.({ entry, element, context }) !== false
  )
}

/**
 * Edits one value where it stands. Settles with what saving it answers, or with null when it stayed as it was.
 * Rejects when the value can't be edited here, and when the person takes back what he typed.
 */
export async function enterControlEditMode(scope: Scope, parameters: EditModeParameters): Promise<unknown> {
  const { listElement: element, listEntry: entry, domElement, initialInput, context } = parameters
  if (isEntryValueReadOnlyForElement(element)) throw 'This value is readonly'
  const { line: editor } = fieldViewOf(element)
  if (!editor || !canEditInline(parameters)) throw undefined
  const values = await typeInto(scope, domElement, editor, { entry, element, context }, initialInput)
  return values && context.save(entry, values)
}

function typeInto(
  scope: Scope,
  place: HTMLElement,
  editor: LineEditor,
  cell: CellProps,
  initialInput?: string,
): Promise<NewEntry | null> {
  const life = scope.child('editor')
  const host = document.createElement('span')
  place.append(host)
  place.setAttribute('data-holds-editor', '')
  life.own(() => {
    host.remove()
    place.removeAttribute('data-holds-editor')
  })
  return new Promise((resolve, reject) => {
    const close = (settle: () => void) => {
      settle()
      life.end()
    }
    const submit = (typed: string) => {
      const read = editor.read(typed, cell)
      if (read && 'error' in read) return String(read.error)
      close(() => resolve(read))
      return undefined
    }
    mount(
      life,
      host,
      <LineInput
        value={editor.write(cell, initialInput)}
        isBegun={initialInput !== undefined}
        label={cell.element.name}
        placeholder={editor.placeholder()}
        inputMode={editor.inputMode}
        submit={submit}
        cancel={() => close(() => reject())}
      />,
    )
  })
}
