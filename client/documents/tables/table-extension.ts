/**
 * The tables of documents. The one with the caret has a grip above each column and beside each row: a press selects it
 * and offers what can be done with it.
 */
import type { Editor } from '@tiptap/core'
import { Table, TableCell, TableHeader, TableRow, TableView } from '@tiptap/extension-table'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state'
import { findTable } from '@tiptap/pm/tables'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { tavrikIsOnMobile, tavrikIsOnMobilePhone, text } from '#client/core'
import {
  getCellsInColumn,
  getCellsInRow,
  isColumnSelected,
  isRowSelected,
  selectColumn,
  selectRow,
} from './table-utils'

export type Grip = 'row' | 'column'
type OpenGripMenu = (kind: Grip, grip: HTMLElement, editor: Editor) => void

/** A peer's style could cover the page. */
const harmless = /^(text-align|vertical-align|background-color|color|font-weight|font-style)$/
const plainValue = /^[\w\s#%.,()-]+$/
function harmlessStyle(style: unknown): { style?: string } {
  const kept = String(style ?? '')
    .split(';')
    .map(rule => rule.split(':').map(part => part.trim()))
    .filter(([name = '', value = '', ...more]) => !more.length && harmless.test(name) && plainValue.test(value))
    .filter(([, value]) => !/url|var|expression/i.test(value ?? ''))
  return kept.length ? { style: kept.map(([name, value]) => `${name}: ${value}`).join('; ') } : {}
}
const styleAttribute = {
  style: {
    default: null,
    parseHTML: (element: HTMLElement) => element.getAttribute('style'),
    renderHTML: ({ style }: Record<string, unknown>) => harmlessStyle(style),
  },
}

const grips = {
  column: { cells: getCellsInRow(0), isSelected: isColumnSelected, select: selectColumn, name: 'DOCUMENT.COLUMN' },
  row: { cells: getCellsInColumn(0), isSelected: isRowSelected, select: selectRow, name: 'DOCUMENT.ROW' },
} as const

function makeGrips(editor: Editor, kind: Grip, open: OpenGripMenu): Plugin {
  const { cells, isSelected, select, name } = grips[kind]
  const base = `tavrik-document-editor__table-extension-${kind}-grip`

  function draw(index: number, isLast: boolean): HTMLElement {
    const grip = document.createElement('a')
    grip.className = [base, index === 0 && `${base}--first`, isLast && `${base}--last`].filter(Boolean).join(' ')
    grip.setAttribute('role', 'button')
    grip.setAttribute('aria-label', text(name, { number: index + 1 }))
    grip.dataset.index = String(index)
    grip.addEventListener('mousedown', event => {
      event.preventDefault()
      event.stopImmediatePropagation()
      editor.view.dispatch(select(index)(editor.state.tr))
    })
    grip.addEventListener('click', event => {
      event.preventDefault()
      open(kind, grip, editor)
    })
    return grip
  }
  const decorate = ({ doc, selection }: EditorState) => {
    const all = editor.isEditable ? (cells(selection) ?? []) : []
    return DecorationSet.create(
      doc,
      all.map(({ start }, index) => {
        const isLast = index === all.length - 1
        // The same element stays while it is pressed.
        return Decoration.widget(start, () => draw(index, isLast), {
          key: `${kind} ${index} ${isLast}`,
          side: -1,
          ignoreSelection: true,
          stopEvent: () => true,
        })
      }),
    )
  }
  return new Plugin({
    key: new PluginKey(`${kind}Grips`),
    props: { decorations: decorate },
    view: () => ({
      update({ dom, state: { selection } }) {
        for (const grip of dom.querySelectorAll<HTMLElement>(`.${base}`))
          grip.classList.toggle(`${base}--selected`, isSelected(Number(grip.dataset.index))(selection))
      },
    }),
  })
}

/**
 * What is being selected by arrows from a text above or below goes on behind the table. The library would begin anew in the
 * cell, and nobody got past.
 */
const selectPast =
  (direction: 1 | -1) =>
  ({ editor: { state, view } }: { editor: Editor }): boolean => {
    const { doc, selection } = state
    const table = selection instanceof TextSelection && findTable(selection.$head)
    if (!table) return false
    const end = table.pos + table.node.nodeSize
    if (selection.anchor > table.pos && selection.anchor < end) return false
    const beyond = doc.resolve(direction === 1 ? end : table.pos)
    const { head } = Selection.findFrom(beyond, direction, true) ?? Selection.near(beyond, -direction)
    view.dispatch(state.tr.setSelection(TextSelection.create(doc, selection.anchor, head)).scrollIntoView())
    return true
  }

/** The library leaves a column as wide as it was when its width is taken back. */
class ShownTable extends TableView {
  override update(node: Node): boolean {
    for (const column of this.colgroup.children) (column as HTMLElement).style.width = ''
    return super.update(node)
  }
}

export function TableExtension({ onGrip }: { onGrip: OpenGripMenu }) {
  const withGrips = (editor: Editor, kind: Grip) => (tavrikIsOnMobile ? [] : [makeGrips(editor, kind, onGrip)])
  return [
    Table.extend({
      addKeyboardShortcuts() {
        return {
          ...this.parent?.(),
          'Shift-ArrowUp': selectPast(-1),
          'Shift-ArrowLeft': selectPast(-1),
          'Shift-ArrowDown': selectPast(1),
          'Shift-ArrowRight': selectPast(1),
        }
      },
    }).configure({
      View: ShownTable,
      resizable: true,
      handleWidth: 5,
      // Squeezed into a phone, words and prices would break anywhere: there the table moves sideways.
      cellMinWidth: tavrikIsOnMobilePhone ? 132 : 25,
      lastColumnResizable: false,
      allowTableNodeSelection: false,
    }),
    TableRow,
    TableHeader.extend({
      addAttributes() {
        return { ...this.parent?.(), ...styleAttribute }
      },
      addProseMirrorPlugins() {
        return withGrips(this.editor, 'column')
      },
    }),
    TableCell.extend({
      addAttributes() {
        return { ...this.parent?.(), ...styleAttribute }
      },
      addProseMirrorPlugins() {
        return withGrips(this.editor, 'row')
      },
    }),
  ]
}
