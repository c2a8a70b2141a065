/** Where the caret goes when others change the text around it. */
import type { Node } from '@tiptap/pm/model'
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import {
  type getRelativeSelection,
  type ProsemirrorBinding,
  relativePositionToAbsolutePosition,
} from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { findMoved, lineageOf } from '#shared/documents/copies'
import { findContinuation, findTwin } from '#shared/documents/keep-words'
import { findLive } from '#shared/documents/letters'
import { findLetter } from '#shared/documents/texts'

export type Caret = ReturnType<typeof getRelativeSelection>

export function lineOfCaret({ beforeTransactionSelection, doc }: ProsemirrorBinding): Y.Item | null {
  const caret = beforeTransactionSelection?.head
  const line = caret && Y.createAbsolutePositionFromRelativePosition(caret, doc)?.type
  return (line instanceof Y.XmlText ? line.parent : line)?._item ?? null
}

/** The line at whose end the caret stands. */
export function lineEndingAtCaret({ selection }: EditorState, binding: ProsemirrorBinding): Y.Item | null {
  const { empty, $head } = selection
  if (!empty || !$head.parent.isTextblock || $head.parentOffset < $head.parent.content.size) return null
  return lineOfCaret(binding)
}

function findLines(doc: Node): { line: Node; start: number }[] {
  const lines: { line: Node; start: number }[] = []
  doc.descendants((line, position) => {
    if (line.isTextblock) lines.push({ line, start: position + 1 })
    return !line.isTextblock
  })
  return lines
}

const wordsOf = ({ line }: { line: Node }) => line.textBetween(0, line.content.size, '', '\ufffc')

/** In the line that goes on with the words of the one that is gone: somebody made a heading of it, say, or moved it. */
export function inContinuation({ doc, selection }: EditorState, { doc: next }: Transaction): TextSelection | null {
  const { parent, parentOffset } = selection.$head
  const [before, after] = [findLines(doc), findLines(next)]
  const isNotIn = (lines: typeof before) => {
    const nodes = new Set(lines.map(({ line }) => line))
    return ({ line }: { line: Node }) => !nodes.has(line)
  }
  const gone = before.filter(isNotIn(after))
  const made = after.filter(isNotIn(before))
  const index = gone.findIndex(({ line }) => line === parent)
  if (!selection.empty || index < 0) return null
  const found = findContinuation(gone.map(wordsOf), index, made.map(wordsOf))
  const line = found && made[found.index]
  return line ? TextSelection.create(next, line.start + Math.max(found.at + parentOffset, 0)) : null
}

/** In the line that somebody else had made of the same one at the same moment: it was joined to that. */
export function inTwin(
  { selection }: EditorState,
  { doc }: Transaction,
  binding: ProsemirrorBinding,
): TextSelection | null {
  const { parent, parentOffset } = selection.$head
  const line = lineOfCaret(binding)?.content
  const text = line instanceof Y.ContentType ? line.type._start?.content : null
  if (!(text instanceof Y.ContentType && text.type instanceof Y.XmlText)) return null
  const twin = findTwin(text.type, parent.textContent)
  if (!twin) return null
  const place = Y.createRelativePositionFromTypeIndex(twin.text, Math.max(twin.at + parentOffset, 0))
  const position = relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
  return position === null ? null : TextSelection.create(doc, position)
}

/** The letter behind which the caret stands. */
export function letterAtCaret({ selection }: EditorState, binding: ProsemirrorBinding): Y.ID | null {
  const { $head, empty } = selection
  const line = lineOfCaret(binding)?.content
  const text = line instanceof Y.ContentType ? line.type._start?.content : null
  if (!empty || !$head.parentOffset || !$head.parent.children.every(({ isText }) => isText)) return null
  return text instanceof Y.ContentType && text.type instanceof Y.XmlText
    ? findLetter(text.type, $head.parentOffset)
    : null
}

/** Behind the same letter, wherever somebody else has put it. */
export function behindLetter(letter: Y.ID, { doc }: Transaction, binding: ProsemirrorBinding): TextSelection | null {
  const place = findMoved(binding.type, letter)
  const position = place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
  return position === null ? null : TextSelection.create(doc, position)
}

/** Whether somebody has put words behind this letter that stood elsewhere: those of the next line, say. */
export function isJoinedBehind(letter: Y.ID, { doc, type }: ProsemirrorBinding): boolean {
  const lineage = lineageOf(type)
  for (let item = findLive(doc, letter)?.right; item; item = item.right)
    if (!item.deleted && lineage.isCopy(item.id)) return true
  return false
}

export function endOfLine(
  { id, deleted }: Y.Item,
  { doc }: Transaction,
  binding: ProsemirrorBinding,
): TextSelection | null {
  if (deleted) return null
  const end = new Y.RelativePosition(id, null, null)
  const position = relativePositionToAbsolutePosition(binding.doc, binding.type, end, binding.mapping)
  return position !== null && doc.resolve(position).parent.isTextblock ? TextSelection.create(doc, position) : null
}
