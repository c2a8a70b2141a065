/** Keeps the editor and the shared text in step, and takes back what its user has written. */
import { Extension } from '@tiptap/core'
import { Fragment, type Node, type NodeType } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep, ReplaceStep, type StepMap } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import * as Y from 'yjs'
import { blockOf, elementIn, isMarker, type Look, type Nested, nest, readLines, textIn } from '#shared/documents/lines'
import { followRestored, followWritten } from '#shared/documents/moves'
import { findBeside, findNew, isAt, isShown } from '#shared/documents/parts'
import { columnsKey } from '#shared/documents/tables'
import { revertTo } from '../versions/revert'
import { findPlace, findPosition, type LetterBefore } from './places'
import { linesOf } from './shown-lines'
import { keepLines, type Markers, markerId, removeAgain, type TakenWords, writeLines } from './write-lines'

type Step = Y.UndoManager['undoStack'][number]

interface Unwritten {
  /** What the shared text says. */
  before: Node
  /** What its user has done since. */
  maps: readonly StepMap[]
  /** Some of it can be taken back. */
  isStep: boolean
  /** Some of it was pasted, or dropped: it may stand for what was taken away before. */
  isPut: boolean
  /** Where it began. */
  selection: Selection
}

const nothingSince = ({ doc, selection }: Pick<EditorState, 'doc' | 'selection'>): Unwritten => ({
  before: doc,
  maps: [],
  isStep: false,
  isPut: false,
  selection,
})

interface Shared {
  undoManager: Y.UndoManager
  /** What stands right before this place of the editor. */
  findPlace(position: number): LetterBefore
  findPosition(place: LetterBefore): number
}
const sharedKey = new PluginKey<Shared>('shared')
export const sharedIn = (state: EditorState) => sharedKey.getState(state) as Shared

const fromOthers = 'from others'
const isStepKey = 'is step'
const placesKey = 'places'
/** Whether the shared text says so, and not the user. */
export const isFromOthers = (change: Transaction): boolean => Boolean(change.getMeta(fromOthers))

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

/**
 * Whether a line that is about to be joined to the one above stays: somebody else has begun to write in it, or has taken away the
 * one from which it was parted.
 */
function staysLine(marker: Y.Item, isOwn: (item: Y.Item) => boolean): boolean {
  // One that a step has brought back was parted from none. It stands before what it was.
  const isParted = marker.id.client >= markerId
  for (let { left } = marker; isParted && left && !isShown(left); { left } = left)
    if (left.deleted && left.id.client >= markerId && !isOwn(left)) return true
  const first = findBeside(marker, 'right')
  if (!first?.origin || isMarker(first) || isOwn(first)) return false
  const { rightOrigin } = marker
  for (let item: Y.Item | null = marker; item && item !== first; item = item.right) {
    if (rightOrigin && isAt(item, rightOrigin)) return false
    if (isAt(item, first.origin)) return true
  }
  return false
}

/** A step back leaves what others have written since: the line that they have begun, and in tables all that came with it. */
function isSpared(item: Y.Item, { insertions }: Step): boolean {
  // By them others have placed their cells.
  if (item.parentSub === columnsKey) return true
  if (!(item.content instanceof Y.ContentType)) return false
  const isTable = elementIn(item)?.nodeName === 'table'
  if (item.parent instanceof Y.XmlText && !isTable)
    return isMarker(item) && staysLine(item, ({ id }) => Y.isDeleted(insertions, id))
  let whole = item
  while (!(whole.parent instanceof Y.XmlText)) {
    const above = (whole.parent as Y.XmlElement)._item
    if (!above || !Y.isDeleted(insertions, above.id)) break
    whole = above
  }
  const holdsOthers = (type: Y.AbstractType<unknown>): boolean => {
    for (let part = type._start; part; part = part.right) {
      if (part.deleted) continue
      if (part.content instanceof Y.ContentString && !Y.isDeleted(insertions, part.id)) return true
      if (part.content instanceof Y.ContentType && holdsOthers(part.content.type)) return true
    }
    return false
  }
  return holdsOthers((whole.content as Y.ContentType).type)
}

/** In which lines it has changed something, by their markers. */
function findChanged(change: Y.Transaction, text: Y.XmlText): (marker: Y.Item) => boolean {
  const changed = new Set<Y.Item>()
  let isMarked = false
  function note(item: Y.Item | null): void {
    if (item?.parent !== text) return
    // Holds for all that follows.
    isMarked ||= item.content instanceof Y.ContentFormat
    let marker: Y.Item | null = item
    while (marker && (marker.deleted || !isMarker(marker))) marker = marker.left
    if (marker) changed.add(marker)
  }
  for (const item of findNew(change)) {
    note(item)
    if (isMarker(item)) note(item.left)
  }
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([change.deleteSet]), item =>
    note(item instanceof Y.Item ? item : null),
  )
  return marker => isMarked || changed.has(marker) || change.changedParentTypes.has(elementIn(marker) as never)
}

/** The last letter in a row that came behind this place since. */
function findLastNew({ store }: Y.Doc, place: Y.ID, known: ReadonlyMap<number, number>): Y.ID {
  let last = place
  const before = Y.getItem(store, place)
  for (let item = before instanceof Y.Item ? before.right : null; item && !isMarker(item); item = item.right) {
    if (!isShown(item)) continue
    if (item.id.clock < (known.get(item.id.client) ?? 0)) break
    last = item.lastId
  }
  return last
}

/** Writes what changes in the one into the other. */
class Binding {
  readonly #text: Y.XmlText
  readonly #view: EditorView
  readonly #key: PluginKey<Unwritten>
  readonly #takenWords: TakenWords = []
  readonly #removedLines = new Map<string, Look>()
  #markers: Markers = []
  /** What the shared text says. */
  written: Node | null = null
  /** Between which places its user had selected before the last change. */
  places: LetterBefore[] = []

  constructor(text: Y.XmlText, view: EditorView, key: PluginKey<Unwritten>) {
    this.#text = text
    this.#view = view
    this.#key = key
  }

  write(): void {
    const { doc } = this.#view.state
    const { before, maps, isStep, isPut, selection } = this.#key.getState(this.#view.state) as Unwritten
    if (doc === this.written || !maps.length) return
    this.places = this.findPlaces(before, selection)
    this.written = doc
    const [text, markers, takenWords, removedLines] = [this.#text, this.#markers, this.#takenWords, this.#removedLines]
    text.doc?.transact(change => {
      change.meta.set(isStepKey, isStep)
      this.#markers = writeLines({ change, text, before, after: doc, markers, maps, isPut, takenWords, removedLines })
    }, this)
  }

  /**
   * Shows what the shared text says since this change, with the selection between these places. `isBehindLine`: it stays behind
   * what others go on to write there.
   */
  show(change?: Y.Transaction, places: readonly LetterBefore[] = [], isBehindLine = false): void {
    const { state } = this.#view
    const { schema, doc } = state
    const isChanged = change && findChanged(change, this.#text)
    const shown = new Map(isChanged ? linesOf(doc).map(({ node }, index) => [this.#markers[index], node]) : [])
    const lines = readLines(this.#text, marker => (isChanged?.(marker) ? undefined : shown.get(marker)))
    const placed = lines.map(line => {
      const { type, depth, list, isApart, known } = line
      return { type, depth, list, isApart, block: known ?? schema.nodeFromJSON(blockOf(line)) }
    })
    const toNode = (nested: Nested<Node>): Node =>
      'list' in nested
        ? (schema.nodes[nested.list.type] as NodeType).create(
            'attrs' in nested.list ? nested.list.attrs : null,
            nested.content.map(toNode),
          )
        : nested
    const next = doc.copy(Fragment.from(nest(placed).map(toNode)))
    this.#markers = lines.map(({ marker }) => marker)
    let { tr } = state
    const start = doc.content.findDiffStart(next.content)
    if (start !== null) {
      const { a, b } = doc.content.findDiffEnd(next.content) as { a: number; b: number }
      const overlap = Math.max(start - Math.min(a, b), 0)
      const step = new ReplaceStep(start - overlap, a, next.slice(start - overlap, b))
      if (tr.maybeStep(step).failed || !tr.doc.eq(next)) tr = state.tr.replaceWith(0, doc.content.size, next.content)
    }
    this.written = tr.doc
    const follow = (place: LetterBefore) =>
      place && change && isBehindLine ? findLastNew(change.doc, place, change.beforeState) : place
    const [anchor, head] = places.map(place => this.findPosition(tr.doc, follow(place)))
    if (anchor !== undefined && head !== undefined && state.selection instanceof TextSelection)
      tr.setSelection(TextSelection.between(tr.doc.resolve(anchor), tr.doc.resolve(head)))
    tr.setStoredMarks(state.storedMarks)
    this.#view.dispatch(tr.setMeta(fromOthers, true).setMeta('addToHistory', false))
  }

  /** What others have written meanwhile keeps its line, and what its user has taken away stays away. */
  readonly keepRemoved = (change: Y.Transaction): void => {
    keepLines(change, this.#text, this.#removedLines)
    removeAgain(change, this.#takenWords)
  }

  findPlaces(doc: Node, { anchor, head }: Selection): LetterBefore[] {
    return [anchor, head].map(position => this.findPlace(doc, position))
  }
  readonly findPlace = (doc: Node, position: number): LetterBefore =>
    findPlace(this.#text, this.#markers, doc, position)
  readonly findPosition = (doc: Node, place: LetterBefore): number =>
    findPosition(this.#text, this.#markers, doc, place)
}

export const SharedText = Extension.create<{ doc: Y.Doc | null }>({
  name: 'sharedText',
  priority: 1000,
  addOptions: () => ({ doc: null }),
  addCommands() {
    const step =
      (name: 'undo' | 'redo') => () => (props: { tr: Transaction; state: EditorState; dispatch?: unknown }) => {
        props.tr.setMeta('preventDispatch', true)
        const { undoManager } = sharedIn(props.state)
        const stack = name === 'undo' ? undoManager.undoStack : undoManager.redoStack
        if (!stack.length || !props.dispatch) return stack.length > 0
        // Where others have changed all that the step had written, the library would take back the one before: other words.
        const earlier = stack.splice(0, stack.length - 1)
        undoManager[name]()
        stack.unshift(...earlier)
        return true
      }
    return { undo: step('undo'), redo: step('redo') } as never
  },
  addKeyboardShortcuts() {
    const take = (name: string) => () =>
      (this.editor.commands as unknown as Record<string, () => boolean>)[name]?.() ?? false
    return { 'Mod-z': take('undo'), 'Mod-y': take('redo'), 'Shift-Mod-z': take('redo') }
  },
  addProseMirrorPlugins() {
    const doc = this.options.doc as Y.Doc
    const text = textIn(doc)
    const key = new PluginKey<Unwritten>('unwritten')
    const undoManager = new Y.UndoManager(text, {
      trackedOrigins: new Set([Binding, revertTo]),
      captureTransaction: change => change.meta.get(isStepKey) !== false,
      deleteFilter: item => !step || !isSpared(item, step),
    })
    /** That is being taken back. */
    let step: Step | undefined
    let hasJustWritten = false
    let binding: Binding
    const shared: Shared = {
      undoManager,
      findPlace: position => binding.findPlace(binding.written as Node, position),
      findPosition: place => binding.findPosition(binding.written as Node, place),
    }
    return [
      new Plugin({ key: sharedKey, state: { init: () => shared, apply: () => shared } }),
      new Plugin<Unwritten>({
        key,
        state: {
          init: (_, state) => nothingSince(state),
          apply(change, unwritten, state) {
            if (!change.docChanged) return unwritten
            if (isFromOthers(change)) return nothingSince({ doc: change.doc, selection: state.selection })
            const all = state.doc === binding?.written ? nothingSince(state) : unwritten
            const isStep = all.isStep || change.getMeta('addToHistory') !== false
            const isPut = all.isPut || ['paste', 'drop'].includes(change.getMeta('uiEvent'))
            return { ...all, maps: [...all.maps, ...change.mapping.maps], isStep, isPut }
          },
        },
        view(view) {
          const own = new Binding(text, view, key)
          binding = own
          let places: LetterBefore[] = []
          let isBehindLine = false
          const prepare = (change: Y.Transaction) => {
            const { doc, selection } = view.state
            if (change.origin === own) return
            places = own.findPlaces(doc, selection)
            const { parent, parentOffset } = selection.$head
            // Behind words of one's own the caret stays with them: two who write at once would mix their letters.
            isBehindLine = selection.empty && parentOffset === parent.content.size && !(hasJustWritten && parentOffset)
            if (change.origin !== undoManager) return
            step = (undoManager.undoing ? undoManager.undoStack : undoManager.redoStack).at(-1)
            if (step) followWritten(change, step)
          }
          const follow = (change: Y.Transaction) => {
            if (change.origin === own || !change.changedParentTypes.has(text as never)) return
            if (isBehindLine) hasJustWritten = false
            if (change.origin === undoManager) own.show(change, step?.meta.get(placesKey) ?? places)
            else own.show(change, places, isBehindLine)
            if (change.origin !== undoManager) own.keepRemoved(change)
          }
          own.show()
          doc.on('beforeTransaction', prepare)
          doc.on('afterTransaction', follow)
          undoManager.on('stack-item-added', ({ stackItem }) => {
            stackItem.meta.set(placesKey, undoManager.undoing || undoManager.redoing ? places : own.places)
          })
          undoManager.on('stack-item-popped', ({ stackItem }) => followRestored(doc, stackItem.deletions))
          return {
            update: () => own.write(),
            destroy() {
              doc.off('beforeTransaction', prepare)
              doc.off('afterTransaction', follow)
              undoManager.destroy()
            },
          }
        },
        appendTransaction(transactions, before) {
          const own = transactions.filter(each => !isFromOthers(each) && (each.docChanged || each.selectionSet))
          if (own.some(each => beginsStep(each, before))) undoManager.stopCapturing()
          if (own.length) hasJustWritten = own.some(each => each.docChanged)
          return null
        },
      }),
    ]
  },
})
