/** What belongs to a step of one's own, and what a step back leaves to others. */
import type { Schema } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep, ReplaceStep } from '@tiptap/pm/transform'
import * as Y from 'yjs'
import { lineageOf } from '#shared/documents/copies'
import { findContinuation, findTwin } from '#shared/documents/keep-words'
import { findNewTexts, itemsOf, readGone, readText, textsIn, withoutSigns } from '#shared/documents/texts'
import { openSameLines } from '#shared/documents/twins'
import { findGoneTexts, removeFrom } from './steps-back'

/** What they hold stays or goes together: a row without one of its cells would be no row. */
const wholes = new Set(['tableRow', 'listItem', 'taskItem'])

/**
 * Who takes back a row or a list would take along what others have written there since. A picture or a badge in it has no
 * words, and goes: without its attributes it would stay as an empty frame.
 */
export function holdsWordsOfOthers(
  { content }: Y.Item,
  doc: Y.Doc,
  { written, earlier }: { written: Y.Transaction['deleteSet']; earlier: Y.UndoManager['undoStack'] },
  { nodes }: Schema,
): boolean {
  const ownId = doc.clientID
  if (!(content instanceof Y.ContentType && content.type instanceof Y.XmlElement)) return false
  if (nodes[content.type.nodeName]?.isLeaf) return false
  let whole: Y.XmlElement = content.type
  while (!wholes.has(whole.nodeName) && whole.parent instanceof Y.XmlElement) whole = whole.parent
  // A row that was there before stays anyway. What somebody adds to it goes alone.
  const id = whole._item?.id
  const wasThere = id?.client !== ownId || earlier.some(({ insertions }) => Y.isDeleted(insertions, id))
  if (!wholes.has(whole.nodeName) || wasThere) whole = content.type
  const isTheirs = ({ deleted, content, id }: Y.Item) =>
    !deleted && content instanceof Y.ContentString && !Y.isDeleted(written, id)
  return [...textsIn(whole)].some(text => [...itemsOf(text)].some(isTheirs))
}

/** The library keeps each line that holds a text, and an empty one has an empty text. The only line of a cell stays. */
export function isSpareLine({ content }: Y.Item): boolean {
  if (!(content instanceof Y.ContentType && content.type instanceof Y.XmlElement)) return false
  const { parent } = content.type
  const isEmpty = content.type.toArray().every(words => words instanceof Y.XmlText && !words.length)
  return isEmpty && parent instanceof Y.XmlFragment && parent.length > 1
}

/**
 * The only line of a document stays, with its text: the editor would begin a new one at once, which would stand above what
 * is restored.
 */
export function isOnlyLine({ content }: Y.Item): boolean {
  const type = content instanceof Y.ContentType ? content.type : null
  const line = type instanceof Y.XmlText ? type.parent : type
  if (!(line instanceof Y.XmlElement && line.nodeName === 'paragraph')) return false
  const { parent } = line
  return parent instanceof Y.XmlFragment && !parent._item && parent.length === 1
}

/**
 * The library restores a run of letters in one piece, and takes back the whole piece in which the run begins now. Where letters
 * of it were deleted since, that is too little, and with others restored behind it too much: here both are parted alike.
 */
export function partRestored(change: Y.Transaction, { undoing, undoStack, redoStack }: Y.UndoManager): void {
  const { store } = change.doc
  for (const { insertions } of undoing ? undoStack : redoStack) {
    Y.iterateDeletedStructs(change, insertions, run => {
      if (!(run instanceof Y.Item)) return
      const { id, length } = run
      let { redone } = run
      let common = length
      let last: Y.ID | null = null
      while (redone) {
        last = redone
        const piece = Y.getItem(store, redone)
        const offset = redone.clock - piece.id.clock
        common = Math.min(common, piece.length - offset)
        redone = piece.redone && Y.createID(piece.redone.client, piece.redone.clock + offset)
      }
      if (last) Y.getItemCleanEnd(change, store, Y.createID(last.client, last.clock + common - 1))
      // The rest of the run comes next.
      if (common < length) Y.getItemCleanStart(change, Y.createID(id.client, id.clock + common))
    })
  }
}

/** Whether a line goes in which others have written, such as one that becomes a heading. */
export function replacesWordsOfOthers(change: Y.Transaction): boolean {
  let isFound = false
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString)) return
    isFound ||= item.id.client !== change.doc.clientID && (item.parent as Y.XmlText)._item?.deleted === true
  })
  return isFound
}

/**
 * What is taken back at once is what was typed in a row: it begins with Enter, or wherever else the caret was put. By the
 * clock alone, whoever writes fast would lose several lines.
 */
export function beginsStep(change: Transaction, before: EditorState): boolean {
  if (!change.docChanged) return change.selectionSet && !change.selection.eq(before.selection)
  // What follows by itself, such as the line at the end, belongs to it.
  if (change.getMeta('appendedTransaction')) return false
  return change.steps.some(
    step =>
      step instanceof ReplaceAroundStep ||
      (step instanceof ReplaceStep && step.slice.content.firstChild?.isText === false),
  )
}

/** What was taken from lines that are still there, and is a part of these words. */
function findLetters(change: Y.Transaction, deleted: Y.Transaction['deleteSet'], words: string): Y.Item[] {
  const letters: Y.Item[] = []
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([deleted]), item => {
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString)) return
    if (!(item.parent as Y.XmlText)._item?.deleted && words.includes(item.content.str)) letters.push(item)
  })
  return letters
}

/**
 * Where somebody else has made a list of a line at the same moment, this one was joined to theirs. Or they have made something
 * else of it since. Whoever takes back what they had made of it would get the former line beside it.
 */
export function forgetReplaced(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  { undoStack, redoStack }: Y.UndoManager,
): void {
  const gone = findGoneTexts(change, change.deleteSet).filter(({ _item }) => _item?.id.client === change.doc.clientID)
  const lines = gone.length ? findNewTexts(change).map(readText) : []
  const findSameLine = openSameLines()
  const lineage = lineageOf(fragment)
  for (const text of gone) {
    const { id } = text._item as Y.Item
    const words = readGone(text, change.deleteSet)
    if (!words || !(findContinuation([words], 0, lines) ?? findTwin(text, words, findSameLine))) continue
    for (const { insertions, deletions } of [...undoStack, ...redoStack]) {
      if (!Y.isDeleted(insertions, id)) continue
      for (const former of findGoneTexts(change, deletions)) {
        const said = withoutSigns(readGone(former, deletions))
        const line = (former.parent as Y.XmlElement)._item
        if (said && line && words.includes(said)) removeFrom(deletions, line.id)
      }
      // Enter before the words of somebody else leaves them where they are, and writes those above anew.
      for (const { id, length } of findLetters(change, deletions, words)) {
        removeFrom(deletions, id, length)
        for (let clock = id.clock; clock < id.clock + length; clock++)
          for (const copy of lineage.findAll(Y.createID(id.client, clock))) removeFrom(insertions, copy)
      }
    }
  }
}
