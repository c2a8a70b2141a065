import { mount, ObservableValue, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import type { CellContext } from '../field-view'
import { fieldViewOf } from '../field-views'
import { CellEditor } from './cell-editor'
import { type EditEnd, makeCellTyping } from './cell-typing'
import { openCellDialog } from './open-cell-dialog'

export interface EditModeParameters {
  list: List
  listElement: ListElement
  listEntry: ListEntry
  /** Shows the value. The editor covers it, and moves along with it. */
  domElement: HTMLElement
  /** What somebody typed to begin with. */
  initialInput?: string
  context: CellContext
}

/**
 * Edits one value where it stands, for a view without a `CellEditor` of its own. Settles with what saving it answers,
 * or with null when it stayed as it was. Rejects when the value can't be edited here, and when the person takes back
 * what they typed.
 */
export async function enterControlEditMode(scope: Scope, parameters: EditModeParameters): Promise<unknown> {
  const { list, listElement: element, listEntry: entry, domElement, initialInput, context } = parameters
  if (isEntryValueReadOnlyForElement(element)) throw 'This value is readonly'
  const { line, dialog } = fieldViewOf(element)
  const cell = { entry, element, context }
  if (context.isReadOnly || !(line || dialog)) throw undefined
  if (!line || line.canEdit?.(cell) === false) return openCellDialog(scope, { list, cell, toggleElement: domElement })

  const life = scope.child('editor')
  let saved: unknown = null
  const save: CellContext['save'] = (entry, values) => {
    const saving = context.save(entry, values)
    saved = saving
    return saving
  }
  const entry$ = ObservableValue(entry)
  const { listId, uuid } = entry
  life.own(
    scope
      .service('TavrikStore')
      .entry({ listId, uuid })
      .subscribe(entry => entry$.setValue(entry)),
  )
  try {
    const by = await new Promise<EditEnd>(resolve => {
      const typing = makeCellTyping<true>(life, {
        list$: ObservableValue(list),
        context$: ObservableValue({ ...context, save }),
        find: () => ({ entry: entry$.getValue(), element }),
        onEnd: (_cell, by) => resolve(by),
      })
      const { offsetWidth: width, offsetHeight: height } = domElement
      const place$ = ObservableValue({ left: 0, top: 0, width, height })
      const host = document.createElement('span')
      domElement.append(host)
      domElement.setAttribute('data-holds-editor', '')
      life.own(() => {
        host.remove()
        domElement.removeAttribute('data-holds-editor')
      })
      mount(life, host, <CellEditor typing={typing as never} place$={place$} label={element.name} />)
      typing.edit(true, initialInput)
    })
    if (by === 'Escape') throw undefined
    return await saved
  } finally {
    life.end()
  }
}
