/** Writes and takes back among others, and stays in its line. */
import { Extension } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import type { Schema } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import {
  defaultDeleteFilter,
  defaultProtectedNodes,
  getRelativeSelection,
  type ProsemirrorBinding,
  yCursorPluginKey,
  ySyncPluginKey,
  yUndoPluginKey,
} from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { noteCopies } from '#shared/documents/guess-copies'
import { noteStanding, rememberRemoved } from '#shared/documents/removals'
import { readNativeCaret } from '../sync/native-caret'
import { revertTo } from '../versions/revert'
import {
  behindLetter,
  type Caret,
  endOfLine,
  inContinuation,
  inTwin,
  isJoinedBehind,
  letterAtCaret,
  lineEndingAtCaret,
  lineOfCaret,
} from './caret'
import {
  beginsStep,
  forgetReplaced,
  holdsWordsOfOthers,
  isOnlyLine,
  isSpareLine,
  partRestored,
  replacesWordsOfOthers,
} from './own-steps'
import { openStepsBack } from './steps-back'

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
  /** The library draws the carets of others a moment after it has heard of them. */
  dispatchTransaction({ transaction, next }) {
    const carets: unknown = transaction.getMeta(yCursorPluginKey)
    if (carets) readNativeCaret()
    next(carets ? this.editor.state.tr.setMeta(yCursorPluginKey, carets) : transaction)
  },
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
              (defaultDeleteFilter(item, defaultProtectedNodes) ||
                isSpareLine(item) ||
                stepsBack.moveToRestored(item)) &&
              !holdsWordsOfOthers(item, doc, stepsBack.getSteps(), state.schema)
            )
          }
          const follow = (change: Y.Transaction) => {
            const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
            if (binding && (change.origin === ySyncPluginKey || change.origin === undoManager))
              rememberRemoved(change, binding.type)
            if (change.origin === ySyncPluginKey) {
              giveTextToNewLines(state.schema, change)
              return
            }
            // The next change may follow at once, such as a note of what went where. For that one the library would look where the
            // caret stood before this one.
            if (binding?.beforeTransactionSelection)
              binding.beforeTransactionSelection = getRelativeSelection(binding, view.state)
          }
          const prepareStepBack = (change: Y.Transaction) => {
            const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
            if (binding && change.origin !== ySyncPluginKey) letter = letterAtCaret(view.state, binding)
            if (change.origin === undoManager) partRestored(change, undoManager)
          }
          // What was made and replaced within one step never comes back, and what others wrote in it meanwhile neither.
          const partSteps = (change: Y.Transaction) => {
            const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding | undefined
            if (binding && change.origin === undoManager) stepsBack.noteRestored(change, binding.type)
            if (binding && change.origin === undoManager) noteCopies(change, binding.type)
            if (binding && change.origin === undoManager) noteStanding(change, binding.type)
            if (change.origin === ySyncPluginKey && replacesWordsOfOthers(change)) undoManager.stopCapturing()
            if (change.origin === ySyncPluginKey || change.origin === undoManager) return
            if (binding) forgetReplaced(change, binding.type, undoManager)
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
          if (binding && line && letter && isJoinedBehind(letter, binding)) line = null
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
