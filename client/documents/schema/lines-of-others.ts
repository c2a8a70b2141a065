/**
 * Lines in which somebody else is writing while they are parted or joined. Of two lines that were one, or become one, the
 * library goes on with the upper one, and writes the words of the lower one anew. What others type there at this moment would
 * stay behind in the wrong line, or go with it.
 */
import { Extension } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { StepMap } from '@tiptap/pm/transform'
import {
  getRelativeSelection,
  type ProsemirrorBinding,
  relativePositionToAbsolutePosition,
  ySyncPluginKey,
} from '@tiptap/y-tiptap'
import type { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { writeNotes } from '#shared/documents/copies'
import { noteCopies } from '#shared/documents/guess-copies'
import { noteStanding } from '#shared/documents/removals'
import { type TakenWords, writeExactly } from './exact-writing'
import { Misaligned } from './units'

function findCarets({ doc }: ProsemirrorBinding, awareness: Awareness): Y.AbsolutePosition[] {
  const find = (caret: Y.RelativePosition) => Y.createAbsolutePositionFromRelativePosition(caret, doc)
  return [...awareness.getStates()].flatMap(([client, { cursor }]) => {
    if (client === doc.clientID || !cursor) return []
    const caret = Y.createRelativePositionFromJSON(cursor.head)
    // It is often heard of before the letter behind which it stands.
    return find(caret) ?? (caret.type && find(new Y.RelativePosition(caret.type, null, null))) ?? []
  })
}

/** The library looks for the caret by the words of its line, and takes another one that begins alike. */
function findLastLetter({ doc }: Transaction, binding: ProsemirrorBinding): TextSelection | null {
  const caret = binding.beforeTransactionSelection?.head
  if (!caret?.item || Y.getItem(binding.doc.store, caret.item).deleted) return null
  const position = relativePositionToAbsolutePosition(binding.doc, binding.type, caret, binding.mapping)
  return position !== null && doc.resolve(position).parent.isTextblock ? TextSelection.create(doc, position) : null
}

interface Unwritten {
  /** What the shared text says. */
  before: Node
  /** What its user has done since. */
  maps: readonly StepMap[]
}

export const LinesOfOthers = Extension.create<{ awareness: Awareness | null }>({
  name: 'linesOfOthers',
  addOptions: () => ({ awareness: null }),
  addProseMirrorPlugins() {
    const key = new PluginKey<Unwritten>('linesOfOthers')
    const { awareness } = this.options
    let written: Node | null = null
    const taken: TakenWords = []
    return [
      new Plugin<Unwritten>({
        key,
        state: {
          init: (_, { doc }) => ({ before: doc, maps: [] }),
          apply(change, unwritten, { doc }) {
            if (!change.docChanged) return unwritten
            if (isChangeOrigin(change)) return { before: change.doc, maps: [] }
            const { before, maps } = doc === written ? { before: doc, maps: [] } : unwritten
            return { before, maps: [...maps, ...change.mapping.maps] }
          },
        },
        view(view) {
          const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding
          const copies = new WeakMap<Y.Transaction, ReturnType<typeof writeExactly>>()
          const write = (change: Y.Transaction) => {
            const { doc } = view.state
            const { before, maps } = key.getState(view.state) as Unwritten
            if (change.origin !== ySyncPluginKey || doc === written || !maps.length) return
            written = doc
            try {
              copies.set(
                change,
                writeExactly({
                  change,
                  binding,
                  before,
                  after: doc,
                  maps,
                  carets: awareness ? findCarets(binding, awareness) : [],
                  takenWords: taken,
                }),
              )
            } catch (error) {
              if (!(error instanceof Misaligned)) throw error
            }
          }
          const note = (change: Y.Transaction) => {
            if (change.origin !== ySyncPluginKey) return
            const found = copies.get(change)
            for (const [type, node] of found?.blocks ?? []) binding.mapping.set(type, node)
            // It has looked for the caret before.
            if (found) binding.beforeTransactionSelection = getRelativeSelection(binding, view.state)
            if (found?.copies.length) writeNotes(change, binding.type, found.copies)
            else if (!found) noteCopies(change, binding.type)
            noteStanding(change, binding.type)
          }
          binding.doc.on('beforeTransaction', write)
          binding.doc.on('beforeObserverCalls', note)
          return {
            destroy() {
              binding.doc.off('beforeTransaction', write)
              binding.doc.off('beforeObserverCalls', note)
            },
          }
        },
        appendTransaction(transactions, before, { tr }) {
          const change = transactions.find(each => each.docChanged && isChangeOrigin(each))?.getMeta(ySyncPluginKey)
          if (!change || change.isUndoRedoOperation || !before.selection.empty) return null
          const caret = findLastLetter(tr, ySyncPluginKey.getState(before)?.binding as ProsemirrorBinding)
          // It is no move of the user's.
          return caret && tr.setSelection(caret).setMeta(ySyncPluginKey, { ...change, addToHistory: true })
        },
      }),
    ]
  },
})
