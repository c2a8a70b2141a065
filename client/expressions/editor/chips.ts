/** What is done to a chip at its place in the document. */
import type { Editor } from '@tiptap/core'
import type { ExpressionNode } from '#shared/expressions/nodes'
import { createExpressionNode } from './editor-document'

interface Chip {
  editor: Editor
  /** In the document, as it is now. */
  position: number
}

/** At once: the library's own command does it a frame later, and what is typed until then is lost. */
function focused(editor: Editor): Editor {
  editor.view.focus()
  return editor
}

const insertAt = (editor: Editor, at: number | { from: number; to: number }, expression: ExpressionNode) =>
  void focused(editor).chain().insertContentAt(at, createExpressionNode(expression)).run()

export function insertExpression({ editor, expression }: { editor: Editor; expression: ExpressionNode }): void {
  const { from, to } = editor.state.selection
  insertAt(editor, { from, to }, expression)
}

export const replaceExpressionAtPosition = ({
  editor,
  expression,
  position,
}: Chip & { expression: ExpressionNode }): void => insertAt(editor, { from: position, to: position + 1 }, expression)

export const duplicateExpressionAtPosition = ({
  editor,
  expression,
  position,
}: Chip & { expression: ExpressionNode }): void => insertAt(editor, position + 1, expression)

export const deleteExpressionAtPosition = ({ editor, position }: Chip): void =>
  void focused(editor)
    .chain()
    .deleteRange({ from: position, to: position + 1 })
    .run()

/** By the page's own command, so that the chip can be pasted into any editor of its kind. */
export function copyExpressionAtPosition({ editor, position }: Chip): void {
  focused(editor)
    .chain()
    .setTextSelection({ from: position, to: position + 1 })
    .run()
  document.execCommand('copy')
  editor.commands.setTextSelection(position + 1)
}
