/** What the editor does by itself: marks the selection, offers a line at the end, takes pictures, and says where to type. */
import { type Command, type Editor, Extension, type JSONContent } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import type { Node, Schema } from '@tiptap/pm/model'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  type Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { ReplaceAroundStep, ReplaceStep } from '@tiptap/pm/transform'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import {
  defaultDeleteFilter,
  defaultProtectedNodes,
  getRelativeSelection,
  type ProsemirrorBinding,
  relativePositionToAbsolutePosition,
  ySyncPluginKey,
  yUndoPluginKey,
} from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { findMoved, noteCopies } from '#shared/documents/copies'
import { findContinuation, findOthers, findTwin, moveToRestored } from '#shared/documents/keep-words'
import { findLetter, findNewTexts, readGone, readText, withoutSigns } from '#shared/documents/texts'
import { openSameLines } from '#shared/documents/twins'
import { revertTo } from '../versions/revert'
import { findGoneTexts, noteTakenLetters, openStepsBack, removeFrom } from './steps-back'

/** What is selected stays visible while a dialog has the focus. */
export const EditorSelectionHighlighterExtension = Extension.create({
  name: 'SelectionHighlighter',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('SelectionHighlighter'),
      props: {
        decorations: ({ doc, selection: { from, to } }) =>
          DecorationSet.create(doc, [Decoration.inline(from, to, { class: 'tavrik-editor-selection-highlighter' })]),
      },
    }),
  ],
})

/**
 * Below a table or a picture there is always a line to go on. Only who writes here adds it: for what comes from others
 * they have one already, and readers change nothing.
 */
export const EditorTrailingNodeExtension = Extension.create({
  name: 'trailingNode',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        key: new PluginKey('trailingNode'),
        appendTransaction(transactions, _, { doc, tr, schema }) {
          const isFromElsewhere = transactions.some(isChangeOrigin)
          // Others moving their carets tell the editor as well.
          const isOwn = transactions.some(each => each.docChanged || each.selectionSet)
          if (!editor.isEditable || isFromElsewhere || !isOwn || doc.lastChild?.type.name === 'paragraph') return null
          if (!schema.nodes.paragraph) return null
          tr.insert(doc.content.size, schema.nodes.paragraph.create())
          // After a step back it follows a mere move of the caret. As a change of the user it would forbid to redo that step.
          return transactions.some(each => each.docChanged) ? tr : tr.setMeta('addToHistory', false)
        },
      }),
    ]
  },
})

/** What they hold stays or goes together: a row without one of its cells would be no row. */
const wholes = new Set(['tableRow', 'listItem', 'taskItem'])

/**
 * Who takes back a row or a list would take along what others have written there since. A picture or a badge in it has no
 * words, and goes: without its attributes it would stay as an empty frame.
 */
function holdsWordsOfOthers(
  { content }: Y.Item,
  doc: Y.Doc,
  earlier: Y.UndoManager['undoStack'],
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
  const isOfOthers = doc.transact(findOthers)
  const isTheirs = (type: Pick<Y.XmlElement, '_first'>): boolean => {
    for (let item = type._first; item; item = item.next) {
      if (item.deleted) continue
      if (item.content instanceof Y.ContentString && (isOfOthers(item.id) || isOfOthers(item.lastId))) return true
      if (item.content instanceof Y.ContentType && isTheirs(item.content.type)) return true
    }
    return false
  }
  return isTheirs(whole)
}

/** The library keeps each line that holds a text, and an empty one has an empty text. The only line of a cell stays. */
function isSpareLine({ content }: Y.Item): boolean {
  if (!(content instanceof Y.ContentType && content.type instanceof Y.XmlElement)) return false
  const { parent } = content.type
  const isEmpty = content.type.toArray().every(words => words instanceof Y.XmlText && !words.length)
  return isEmpty && parent instanceof Y.XmlFragment && parent.length > 1
}

/**
 * The only line of a document stays, with its text: the editor would begin a new one at once, which would stand above what
 * is restored.
 */
function isOnlyLine({ content }: Y.Item): boolean {
  const type = content instanceof Y.ContentType ? content.type : null
  const line = type instanceof Y.XmlText ? type.parent : type
  if (!(line instanceof Y.XmlElement && line.nodeName === 'paragraph')) return false
  const { parent } = line
  return parent instanceof Y.XmlFragment && !parent._item && parent.length === 1
}

const isMovedToRestored = ({ content }: Y.Item): boolean =>
  content instanceof Y.ContentType && content.type instanceof Y.XmlText && moveToRestored(content.type)

/**
 * The library restores a run of letters in one piece, and takes back the whole piece in which the run begins now. Where letters
 * of it were deleted since, that is too little, and with others restored behind it too much: here both are parted alike.
 */
function partRestored(change: Y.Transaction, { undoing, undoStack, redoStack }: Y.UndoManager): void {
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
function replacesWordsOfOthers(change: Y.Transaction): boolean {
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
function beginsStep(change: Transaction, before: EditorState): boolean {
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
function forgetReplaced(change: Y.Transaction, { undoStack, redoStack }: Y.UndoManager): void {
  const gone = findGoneTexts(change, change.deleteSet).filter(({ _item }) => _item?.id.client === change.doc.clientID)
  const lines = gone.length ? findNewTexts(change).map(readText) : []
  const findSameLine = openSameLines()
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
      for (const { id, length } of findLetters(change, deletions, words)) removeFrom(deletions, id, length)
    }
  }
}

type Caret = ReturnType<typeof getRelativeSelection>

function lineOfCaret({ beforeTransactionSelection, doc }: ProsemirrorBinding): Y.Item | null {
  const caret = beforeTransactionSelection?.head
  const line = caret && Y.createAbsolutePositionFromRelativePosition(caret, doc)?.type
  return (line instanceof Y.XmlText ? line.parent : line)?._item ?? null
}

/** The line at whose end the caret stands. */
function lineEndingAtCaret({ selection }: EditorState, binding: ProsemirrorBinding): Y.Item | null {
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
function inContinuation({ doc, selection }: EditorState, { doc: next }: Transaction): TextSelection | null {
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
function inTwin({ selection }: EditorState, { doc }: Transaction, binding: ProsemirrorBinding): TextSelection | null {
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
function letterAtCaret({ selection }: EditorState, binding: ProsemirrorBinding): Y.ID | null {
  const { $head, empty } = selection
  const line = lineOfCaret(binding)?.content
  const text = line instanceof Y.ContentType ? line.type._start?.content : null
  if (!empty || !$head.parentOffset || !$head.parent.children.every(({ isText }) => isText)) return null
  return text instanceof Y.ContentType && text.type instanceof Y.XmlText
    ? findLetter(text.type, $head.parentOffset)
    : null
}

/** Behind the same letter, wherever somebody else has put it. */
function behindLetter(letter: Y.ID, { doc }: Transaction, binding: ProsemirrorBinding): TextSelection | null {
  const place = findMoved(binding.type, letter)
  const position = place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
  return position === null ? null : TextSelection.create(doc, position)
}

function endOfLine({ id, deleted }: Y.Item, { doc }: Transaction, binding: ProsemirrorBinding): TextSelection | null {
  if (deleted) return null
  const end = new Y.RelativePosition(id, null, null)
  const position = relativePositionToAbsolutePosition(binding.doc, binding.type, end, binding.mapping)
  return position !== null && doc.resolve(position).parent.isTextblock ? TextSelection.create(doc, position) : null
}

/**
 * Each new line is given its text at once, still empty. Otherwise everybody who begins in it before hearing of the others
 * brings a text of their own, the library joins these while people go on writing, and words stand there twice.
 */
function giveTextToNewLines({ nodes }: Schema, { doc, beforeState, changed }: Y.Transaction): void {
  const lines: Y.XmlElement[] = []
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  function collect(parent: Pick<Y.XmlElement, '_first'>, isParentNew: boolean): void {
    for (let item = parent._first; item; item = item.next) {
      if (!(item.content instanceof Y.ContentType && item.content.type instanceof Y.XmlElement)) continue
      if (!isParentNew && !isNew(item.id)) continue
      const element = item.content.type as Y.XmlElement
      if (element.length) collect(element, true)
      else if (nodes[element.nodeName]?.isTextblock) lines.push(element)
    }
  }
  for (const type of changed.keys()) if (type instanceof Y.XmlFragment) collect(type, false)
  if (!lines.length) return
  doc.transact(() => {
    for (const line of lines) line.insert(0, [new Y.XmlText()])
  })
}

/**
 * The caret stays in its line, and one step back takes a whole phrase, also while others write.
 *
 * After a change of theirs the library looks for the caret's line by its words. One empty line is like another: the caret
 * would go to theirs as soon as they begin one above. Where they write into the same, it stays behind their words until its
 * user does something: in a new document all carets stand in the first line, and whoever wrote next tore a word apart. So
 * does a caret that was put behind a line: Enter would take along what they have written there since.
 *
 * The library would also take every move of a caret for the end of a step. And where something follows a change by itself, such
 * as the line at the end, it would note the caret in between, and come back to another place.
 */
export const WritingAmongOthers = Extension.create({
  name: 'writingAmongOthers',
  addProseMirrorPlugins() {
    let line: Y.Item | null = null
    /** Behind which the caret stood before others changed the text. */
    let letter: Y.ID | null = null
    /** Behind words of one's own the caret stays with them: two who write at once would mix their letters. */
    let hasJustWritten = false
    /** Where the caret stood before the last change of its user. */
    const caretBefore = new PluginKey<Caret | null>('caretBefore')
    return [
      new Plugin<Caret | null>({
        key: caretBefore,
        state: {
          init: () => null,
          apply(change, last, before) {
            const binding = ySyncPluginKey.getState(before)?.binding
            return binding && !change.getMeta('appendedTransaction') ? getRelativeSelection(binding, before) : last
          },
        },
        view(view) {
          const { state } = view
          const { undoManager } = yUndoPluginKey.getState(state) as { undoManager: Y.UndoManager }
          const { doc } = undoManager
          undoManager.addTrackedOrigin(revertTo)
          const stepsBack = openStepsBack(undoManager)
          undoManager.deleteFilter = item => {
            stepsBack.prepareRemoval(item)
            return (
              !isOnlyLine(item) &&
              (defaultDeleteFilter(item, defaultProtectedNodes) || isSpareLine(item) || isMovedToRestored(item)) &&
              !holdsWordsOfOthers(item, doc, stepsBack.getEarlier(), state.schema)
            )
          }
          const follow = (change: Y.Transaction) => {
            if (change.origin === ySyncPluginKey) giveTextToNewLines(state.schema, change)
          }
          const prepareStepBack = (change: Y.Transaction) => {
            const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
            if (binding && change.origin !== ySyncPluginKey) letter = letterAtCaret(view.state, binding)
            if (change.origin === undoManager) partRestored(change, undoManager)
          }
          // What was made and replaced within one step never comes back, and what others wrote in it meanwhile neither.
          const partSteps = (change: Y.Transaction) => {
            const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
            if (binding && (change.origin === ySyncPluginKey || change.origin === undoManager))
              noteCopies(change, binding.type)
            if (change.origin === ySyncPluginKey && replacesWordsOfOthers(change)) undoManager.stopCapturing()
            if (change.origin === ySyncPluginKey || change.origin === undoManager) return
            forgetReplaced(change, undoManager)
            noteTakenLetters(change)
          }
          doc.on('beforeTransaction', prepareStepBack)
          doc.on('beforeObserverCalls', partSteps)
          doc.on('afterTransaction', follow)
          const noteCaret = ({ stackItem }: { stackItem: { meta: Map<unknown, unknown> } }) => {
            const binding = ySyncPluginKey.getState(view.state)?.binding
            const isStepBack = undoManager.undoing || undoManager.redoing
            if (binding && !isStepBack) stackItem.meta.set(binding, caretBefore.getState(view.state))
          }
          undoManager.on('stack-item-added', noteCaret)
          return {
            destroy() {
              stepsBack.destroy()
              doc.off('beforeTransaction', prepareStepBack)
              doc.off('beforeObserverCalls', partSteps)
              doc.off('afterTransaction', follow)
              undoManager.off('stack-item-added', noteCaret)
            },
          }
        },
        appendTransaction(transactions, before, { tr }) {
          const own = transactions.filter(each => !isChangeOrigin(each) && (each.docChanged || each.selectionSet))
          if (own.some(each => beginsStep(each, before))) yUndoPluginKey.getState(before)?.undoManager.stopCapturing()
          if (own.length) {
            line = null
            hasJustWritten = own.some(each => each.docChanged)
          }
          const change = transactions.find(each => each.docChanged && isChangeOrigin(each))?.getMeta(ySyncPluginKey)
          if (!change) return null
          if (change.isUndoRedoOperation) {
            // A step back brings the caret to a place of its own. What follows it must not count as writing: nothing could
            // be restored then.
            line = null
            return null
          }
          const binding = ySyncPluginKey.getState(before)?.binding
          const isInEmptyLine = !before.selection.$head.parent.content.size
          if (binding && (isInEmptyLine || !hasJustWritten)) line = lineEndingAtCaret(before, binding) ?? line
          const caret =
            binding &&
            ((letter && behindLetter(letter, tr, binding)) ??
              (lineOfCaret(binding)?.deleted
                ? (inContinuation(before, tr) ?? inTwin(before, tr, binding))
                : line && endOfLine(line, tr, binding)))
          if (caret) tr.setSelection(caret)
          return tr.setMeta(ySyncPluginKey, { ...change, addToHistory: true })
        },
      }),
    ]
  },
})

/** Says in each empty line that it can be typed into. */
export const Placeholder = Extension.create<{ text(): string }>({
  name: 'placeholder',
  addOptions: () => ({ text: () => '' }),
  addProseMirrorPlugins() {
    const { editor, options } = this
    return [
      new Plugin({
        key: new PluginKey('placeholder'),
        props: {
          decorations({ doc }) {
            if (!editor.isEditable) return null
            const empty: Decoration[] = []
            doc.forEach((node, position) => {
              if (node.isTextblock && !node.content.size)
                empty.push(
                  Decoration.node(position, position + node.nodeSize, {
                    class: 'tavrik-document__empty',
                    'data-placeholder': options.text(),
                  }),
                )
            })
            return DecorationSet.create(doc, empty)
          },
        },
      }),
    ]
  },
})

/** In the empty line there, or a new one. */
function writeAt(tr: Transaction, position: number): void {
  const { paragraph } = tr.doc.type.schema.nodes
  const next = tr.doc.resolve(position).nodeAfter
  const isEmptyLine = next?.isTextblock && !next.content.size
  if (!isEmptyLine && paragraph) tr.insert(position, paragraph.create())
  tr.setSelection(TextSelection.create(tr.doc, position + 1))
}

/** Where a picture or the like ends that was just inserted. It is selected then, or the line below has the caret. */
function endOfInserted({ doc, selection }: Transaction): number | null {
  if (selection instanceof NodeSelection) return selection.to
  const { depth, parentOffset } = selection.$head
  if (!depth || parentOffset) return null
  const end = selection.$head.before()
  return doc.resolve(end).nodeBefore?.isAtom ? end : null
}

/**
 * The next letter would replace what was just inserted, or stand in the line below. What is written next gets a line of its
 * own, or stands before the rest of the line that was parted.
 */
export function writeBelowInserted(tr: Transaction, { $to }: Selection): void {
  const end = endOfInserted(tr)
  if (end === null) return
  const hasPartedLine = $to.parent.isTextblock && $to.parentOffset < $to.parent.content.size
  if (hasPartedLine && tr.doc.resolve(end).nodeAfter?.isTextblock) {
    tr.setSelection(TextSelection.create(tr.doc, end + 1))
  } else writeAt(tr, end)
}
export const goOnBelow: Command = ({ tr, editor }) => {
  writeBelowInserted(tr, editor.state.selection)
  return true
}

/**
 * After pictures were put where somebody writes: they take the place of an empty line, and what stands below would be
 * selected, and replaced by the next letter.
 */
const writeOnFrom =
  (before: Selection): Command =>
  ({ tr, state: { schema } }) => {
    if (!(before instanceof TextSelection && tr.selection instanceof NodeSelection) || !schema.nodes.paragraph)
      return true
    const below = tr.mapping.map(before.head)
    tr.insert(below, schema.nodes.paragraph.create())
    tr.setSelection(TextSelection.create(tr.doc, below + 1))
    return true
  }

/** A place in the text that moves along with what stands around it. What is typed there comes behind it. */
export function followPlace(editor: Editor, start: number): { end(): number } {
  let at = start
  const move = ({ transaction }: { transaction: Transaction }) => {
    at = transaction.mapping.map(at, -1)
  }
  editor.on('transaction', move)
  return {
    end() {
      editor.off('transaction', move)
      return Math.min(at, editor.state.doc.content.size)
    },
  }
}

/** Pictures that have arrived. Whoever goes on typing meanwhile would replace what is selected. */
export function insertPictures(editor: Editor, at: number, pictures: JSONContent[]): void {
  const { doc, selection } = editor.state
  const place = doc.resolve(at)
  const { depth, parent, parentOffset } = place
  const words = parent.isTextblock ? parent.content.size : 0
  const chain = editor.chain()
  if (words > 0 && parentOffset === words) {
    const below = place.after()
    chain.insertContentAt(below, pictures, { updateSelection: false })
    // Behind the last word of the line the caret would stay above them.
    if (selection.empty && selection.head === at)
      chain.command(({ tr }) => {
        writeAt(tr, below + pictures.length)
        return true
      })
  } else {
    // Above a line that was begun meanwhile: in it, an empty one would stay above them.
    const isAboveLine = depth === 1 && parentOffset === 0 && words > 0
    chain
      .insertContentAt(isAboveLine ? place.before() : at, pictures, { updateSelection: false })
      .command(writeOnFrom(selection))
  }
  chain.run()
}

/** Above or below the line that something is dropped on, whichever is nearer: within the line it would part a word. */
export function findDropPlace(view: EditorView, { clientX, clientY }: MouseEvent): number | undefined {
  const under = view.posAtCoords({ left: clientX, top: clientY })
  if (!under) return undefined
  const place = view.state.doc.resolve(under.pos)
  const line = place.parent.isTextblock ? view.nodeDOM(place.before()) : null
  if (!(line instanceof Element)) return under.pos
  const { top, bottom } = line.getBoundingClientRect()
  return place.depth === 1 && clientY < (top + bottom) / 2 ? place.start() : place.end()
}

interface FileHandlerOptions {
  allowedMimeTypes: readonly string[]
  shouldBeIgnored(data: DataTransfer): boolean
  /** `position` is where they were dropped. */
  onFiles(editor: Editor, files: File[], position: number): void
}

/** Pictures that are pasted or dropped. */
export const EditorFileHandlerExtension = Extension.create<FileHandlerOptions>({
  name: 'FileHandlerExtension',
  addOptions: () => ({
    allowedMimeTypes: ['image/png', 'image/jpeg', 'image/gif', 'image/webp'],
    shouldBeIgnored: () => false,
    onFiles() {},
  }),
  addProseMirrorPlugins() {
    const { editor, options } = this
    const picturesIn = (data: DataTransfer | null) =>
      [...(data?.files ?? [])].filter(({ type }) => options.allowedMimeTypes.includes(type))
    return [
      new Plugin({
        key: new PluginKey('FileHandlerExtension'),
        props: {
          handlePaste(_, { clipboardData }) {
            const files = picturesIn(clipboardData)
            if (!clipboardData || !files.length || options.shouldBeIgnored(clipboardData)) return false
            options.onFiles(editor, files, editor.state.selection.from)
            return true
          },
          handleDrop(view, event, _, isMove) {
            const files = isMove ? [] : picturesIn(event.dataTransfer)
            const place = files.length ? findDropPlace(view, event) : undefined
            if (place === undefined) return false
            event.preventDefault()
            options.onFiles(editor, files, place)
            return true
          },
        },
      }),
    ]
  },
})
