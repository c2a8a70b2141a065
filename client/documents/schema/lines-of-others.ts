/**
 * Lines in which somebody else is writing while they are parted or joined. Of two lines that were one, or become one, the
 * library goes on with the upper one, and writes the words of the lower one anew. What others type there at this moment would
 * stay behind in the wrong line, or go with it.
 */
import { Extension } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { type ProsemirrorBinding, relativePositionToAbsolutePosition, ySyncPluginKey } from '@tiptap/y-tiptap'
import { isEqual } from 'es-toolkit'
import type { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { insertBehind } from '#shared/documents/copies'
import { findContinuation } from '#shared/documents/keep-words'
import { findLetter, readText } from '#shared/documents/texts'

/** Whether somebody else has the caret in this line, behind more than so many of its letters. */
type HasOthers = (line: Y.XmlElement, letters: number) => boolean

function findOthers({ doc }: ProsemirrorBinding, awareness: Awareness): HasOthers {
  const find = (caret: Y.RelativePosition) => Y.createAbsolutePositionFromRelativePosition(caret, doc)
  const carets = [...awareness.getStates()].flatMap(([client, { cursor }]) => {
    if (client === doc.clientID || !cursor) return []
    const caret = Y.createRelativePositionFromJSON(cursor.head)
    // It is often heard of before the letter behind which it stands.
    return find(caret) ?? (caret.type && find(new Y.RelativePosition(caret.type, null, null))) ?? []
  })
  return (line, letters) => carets.some(({ type, index }) => index > letters && Y.isParentOf(line, type._item))
}

/**
 * When the last lines become a list, say, an empty one follows them. The library would take that for one of them, and empty it:
 * whoever was writing there would go on below.
 */
function countReplaced(
  lines: readonly Y.XmlElement[],
  nodes: readonly Node[],
  { mapping }: ProsemirrorBinding,
): number {
  const below = nodes.at(-1)
  if (!below?.isTextblock || below.content.size) return 0
  const others = nodes.flatMap(({ type, textContent }) => (type === below.type ? [] : textContent))
  const isReplaced = (line: Y.XmlElement) => {
    const words = (mapping.get(line) as Node | undefined)?.textContent
    return line.nodeName === below.type.name && Boolean(words && findContinuation([words], 0, others))
  }
  return lines.length - 1 - lines.findLastIndex(line => !isReplaced(line))
}

function countCommonLetters(before: string, after: string): number {
  let count = 0
  while (count < before.length && before[count] === after[count]) count++
  return count
}

/** Makes room in the shared text for what the library is about to write, so that it goes on with the line of the others. */
function keepLines(parent: Y.XmlFragment, node: Node, binding: ProsemirrorBinding, hasOthers: HasOthers): void {
  const lines = parent.toArray() as Y.XmlElement[]
  const nodes = node.children
  const least = Math.min(lines.length, nodes.length)
  const isSame = (line?: Y.XmlElement, node?: Node) => line !== undefined && binding.mapping.get(line) === node
  let start = 0
  while (start < least && isSame(lines[start], nodes[start])) start++
  let rest = 0
  while (start + rest < least && isSame(lines.at(-1 - rest), nodes.at(-1 - rest))) rest++
  const end = lines.length - rest
  const changed = nodes.slice(start, nodes.length - rest)
  const replaced = countReplaced(lines.slice(start, end), changed, binding)
  if (replaced) {
    parent.delete(end - replaced, replaced)
    return
  }
  const [line, next, ...otherLines] = lines.slice(start, end)
  const [first, second] = changed
  const last = changed.at(-1)
  if (!line || !first || otherLines.length) return
  if (second && last) {
    if (next || last.type.name !== line.nodeName) return
    const words = (binding.mapping.get(line) as Node | undefined)?.textContent ?? ''
    const kept = countCommonLetters(words, first.textContent)
    // Enter before a line begins one above it.
    const isBegunAbove = last === second && !first.textContent && last.textContent !== ''
    // Of several lines that are pasted the last one goes on with the rest of the line.
    if (isBegunAbove || (last.textContent.endsWith(words.slice(kept)) && hasOthers(line, kept))) {
      parent.insert(
        start,
        changed.slice(0, -1).map(({ type }) => new Y.XmlElement(type.name)),
      )
      // Else the library looks for letters that may stay, and leaves some of the upper line.
      const text = line.get(0)
      if (kept && text instanceof Y.XmlText) text.delete(0, kept)
    }
  } else if (next) {
    // A point of a list that was moved below another one joins no words.
    const isJoined = first.isTextblock || first.lastChild?.isTextblock
    // Whoever is at its beginning may be joining the two as well: then both have to go on with the same one.
    if (isJoined && next.nodeName === first.type.name && hasOthers(next, 0) && !hasOthers(line, -1))
      parent.delete(start)
  } else if (!first.isTextblock && line.nodeName === first.type.name) keepLines(line, first, binding, hasOthers)
}

/** The text of the line with the caret, where nothing but that line has changed. */
function findTextOfCaret({ selection }: EditorState, { type }: ProsemirrorBinding): Y.XmlText | null {
  const { $head, empty } = selection
  if (!empty || !$head.parent.isTextblock || !$head.parent.children.every(({ isText }) => isText)) return null
  let element: Y.XmlFragment = type
  for (let depth = 0; depth < $head.depth; depth++) {
    const parent = $head.node(depth)
    const child = element.length === parent.childCount ? element.get($head.index(depth)) : null
    if (!(child instanceof Y.XmlElement) || child.nodeName !== $head.node(depth + 1).type.name) return null
    element = child
  }
  const text = element.length === 1 ? element.get(0) : null
  return text instanceof Y.XmlText ? text : null
}

/**
 * By the words alone the library can't tell where somebody typed "da" in front of "dark": its letters would go into the word,
 * and be torn from each other by what others type there.
 */
function writeAtCaret(change: Y.Transaction, state: EditorState, binding: ProsemirrorBinding): void {
  const text = findTextOfCaret(state, binding)
  if (!text) return
  const { parent, parentOffset } = state.selection.$head
  const [before, after] = [readText(text), parent.textContent]
  const rest = after.length - parentOffset
  if (before === after || before.length < rest || !before.endsWith(after.slice(parentOffset))) return
  const start = Math.min(countCommonLetters(before, after), before.length - rest, parentOffset)
  const end = before.length - rest
  if (end > start) text.delete(start, end - start)
  if (parentOffset > start) insertBehind(change, text, findLetter(text, start), after.slice(start, parentOffset))
  if (!hasSameMarks(text, parent)) return
  // The library finds nothing to write then, and would go on with what it knew of the line.
  binding.mapping.set(text, [...parent.children])
  let element = text.parent as Y.XmlElement
  for (let { depth } = state.selection.$head; depth > 0; depth--) {
    binding.mapping.set(element, state.selection.$head.node(depth))
    element = element.parent as Y.XmlElement
  }
}

function hasSameMarks(text: Y.XmlText, { children }: Node): boolean {
  const parts = text.toDelta() as { insert: unknown; attributes?: object }[]
  const isSame = ({ insert, attributes = {} }: (typeof parts)[number], node?: Node) => {
    const values = Object.values(attributes)
    return (
      node?.text === insert &&
      node?.marks.length === values.length &&
      node?.marks.every(({ attrs }) => values.some(value => isEqual(value, attrs)))
    )
  }
  return parts.length === children.length && parts.every((part, index) => isSame(part, children[index]))
}

/** The library looks for the caret by the words of its line, and takes another one that begins alike. */
function findLastLetter({ doc }: Transaction, binding: ProsemirrorBinding): TextSelection | null {
  const caret = binding.beforeTransactionSelection?.head
  if (!caret?.item || Y.getItem(binding.doc.store, caret.item).deleted) return null
  const position = relativePositionToAbsolutePosition(binding.doc, binding.type, caret, binding.mapping)
  return position !== null && doc.resolve(position).parent.isTextblock ? TextSelection.create(doc, position) : null
}

export const LinesOfOthers = Extension.create<{ awareness: Awareness | null }>({
  name: 'linesOfOthers',
  addOptions: () => ({ awareness: null }),
  addProseMirrorPlugins() {
    const { awareness } = this.options
    /** From a change of the user until the library writes it into the shared text. */
    let isChanged = false
    return [
      new Plugin({
        key: new PluginKey('linesOfOthers'),
        view(view) {
          const binding = ySyncPluginKey.getState(view.state)?.binding as ProsemirrorBinding
          const prepare = (change: Y.Transaction) => {
            if (change.origin !== ySyncPluginKey || !isChanged) return
            isChanged = false
            writeAtCaret(change, view.state, binding)
            if (awareness) keepLines(binding.type, view.state.doc, binding, findOthers(binding, awareness))
          }
          binding.doc.on('beforeTransaction', prepare)
          return { destroy: () => binding.doc.off('beforeTransaction', prepare) }
        },
        appendTransaction(transactions, before, { tr }) {
          isChanged ||= transactions.some(each => each.docChanged && !isChangeOrigin(each))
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
