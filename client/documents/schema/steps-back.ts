/**
 * What the library can't restore. A step back takes away what the step had written, and brings what that had taken. Where others
 * have put something else in the place of the line or list since, nothing would come, and the words would be gone. So each letter
 * is looked for by its identity, wherever it stands now.
 */
import * as Y from 'yjs'
import { type Copy, type Lineage, lineageOf, writeNotes } from '#shared/documents/copies'
import { followRestored, keepRestoredOnce } from '#shared/documents/doubles'
import { bringAlong, findPlace } from '#shared/documents/follow-words'
import { findContinuation } from '#shared/documents/keep-words'
import { findLive, insertBehind, removeLetters } from '#shared/documents/letters'
import { notePutBack } from '#shared/documents/removals'
import { findNewTexts, itemsOf, readGone, readText } from '#shared/documents/texts'

type DeleteSet = Y.Transaction['deleteSet']
type Step = Y.UndoManager['undoStack'][number]

export function findGoneTexts(change: Y.Transaction, deleted: DeleteSet): Y.XmlText[] {
  const texts: Y.XmlText[] = []
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([deleted]), item => {
    const type = item instanceof Y.Item && item.content instanceof Y.ContentType && item.content.type
    if (type instanceof Y.XmlText) texts.push(type)
  })
  return texts
}

/** Puts the letters that this step had taken from a text beside those among which they stood there. */
function restoreBeside(change: Y.Transaction, lineage: Lineage, text: Y.XmlText, step: Step): Copy[] {
  const { insertions, deletions } = step
  const copies: Copy[] = []
  let origin: Y.ID | null = null
  let hasPlace = true
  function restore(of: Y.ID, words: string, rightOrigin: Y.ID | null): void {
    const stray = { id: of, words, origin, rightOrigin }
    origin = of
    const present = lineage.findAll(of).filter(letter => findLive(change.doc, letter))
    if (present.some(letter => !Y.isDeleted(insertions, letter))) {
      hasPlace = true
      return
    }
    const place = hasPlace ? findPlace(change, lineage, stray) : null
    hasPlace = place !== null
    if (!place || present.some(letter => Y.getItem(change.doc.store, letter).parent === place.text)) {
      // It stays where this step had put it, among what others have written there since.
      for (const letter of present) removeFrom(insertions, letter)
      return
    }
    const copy = { id: insertBehind(change, place.text, place.behind, words), length: 1, of }
    copies.push(copy)
    lineage.add(copy)
    // The next one is to stand behind the new one.
    for (const letter of present) removeLetters(change, letter, 1)
  }
  let next: Y.Item | null = text._start
  for (const { id, content, lastId } of itemsOf(text)) {
    const words = content instanceof Y.ContentString && Y.isDeleted(deletions, id) ? content.str : ''
    // Behind all that the step had taken: the others are still where it had put them.
    while (next && (next.id === id || Y.isDeleted(deletions, next.id))) next = next.right
    for (const [at, letter] of words.split('').entries())
      restore(Y.createID(id.client, id.clock + at), letter, next?.id ?? null)
    if (words) continue
    origin = lastId
    hasPlace = true
  }
  return copies
}

/** What the library leaves out: the line in which these letters stood is gone. Answers with what the new ones stand for. */
function restoreElsewhere(change: Y.Transaction, fragment: Y.XmlFragment, step: Step): Copy[] {
  // Nothing is restored twice.
  const staysGone = (item: Y.Item | null): boolean => {
    if (!item?.deleted) return false
    if (item.redone) return staysGone(Y.getItem(change.doc.store, item.redone))
    return !Y.isDeleted(step.deletions, item.id) || staysGone((item.parent as Y.XmlElement)._item)
  }
  const texts = new Set<Y.XmlText>()
  Y.iterateDeletedStructs(change, step.deletions, item => {
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString && item.parent instanceof Y.XmlText)) return
    if (!item.redone && staysGone(item.parent._item)) texts.add(item.parent)
  })
  return [...texts].flatMap(text => restoreBeside(change, lineageOf(fragment), text, step))
}

/** To where those stand now that stood beside them. */
function moveLetters(change: Y.Transaction, fragment: Y.XmlFragment, text: Y.XmlText): Copy[] {
  const lineage = lineageOf(fragment)
  const isElsewhere = (letter: Y.ID) => {
    const present = lineage.findPresent(change, letter)
    return present !== null && Y.getItem(change.doc.store, present).parent !== text
  }
  const items = [...itemsOf(text)]
  const rightOrigin = items.find(({ id }) => isElsewhere(id))?.id ?? null
  let origin: Y.ID | null = null
  const copies: Copy[] = []
  for (const { id, lastId, length, content, deleted } of items) {
    if (deleted || !(content instanceof Y.ContentString)) {
      if (isElsewhere(lastId)) origin = lastId
      continue
    }
    const place = findPlace(change, lineage, { id, words: content.str, origin, rightOrigin })
    if (!place) break
    const copy = { id: insertBehind(change, place.text, place.behind, content.str), length, of: id }
    copies.push(copy)
    lineage.add(copy)
    removeLetters(change, id, length)
    origin = lastId
  }
  return copies
}

const listNames = new Set(['bulletList', 'orderedList'])
const isElement = (type: unknown): type is Y.XmlElement => type instanceof Y.XmlElement
const elementIn = ({ content }: Y.Item) =>
  content instanceof Y.ContentType && isElement(content.type) ? content.type : null
const isPoint = (type: unknown): type is Y.XmlElement => isElement(type) && type.nodeName === 'listItem'

/** Also where it is gone. */
function findFirstText(point: Y.XmlElement): Y.XmlText | null {
  for (const { content } of itemsOf(point)) {
    if (!(content instanceof Y.ContentType)) continue
    if (content.type instanceof Y.XmlText) return content.type
    if (isElement(content.type)) return findFirstText(content.type)
  }
  return null
}

interface MovedPoint {
  from: Y.ID
  to: Y.ID
  /** Of what was written there. */
  length: number
}
/** Points that others have added to a list go along when its former kind is restored, each below the same one as before. */
function movePointsToRestored(change: Y.Transaction, item: Y.Item): MovedPoint[] {
  const list = elementIn(item)
  if (!list || !listNames.has(list.nodeName) || !list.length) return []
  // The one of the change is in no order yet.
  const deleteSet = Y.mergeDeleteSets([change.deleteSet])
  const restored = findNewTexts(change).filter(text => isPoint(text.parent?.parent) && !Y.isParentOf(list, text._item))
  const lines = restored.map(readText)
  const find = (point: Y.XmlElement | null) => {
    const text = point && findFirstText(point)
    const words = text && (readGone(text, deleteSet) || readText(text))
    const found = words ? findContinuation([words], 0, lines) : null
    return found && ((restored[found.index] as Y.XmlText).parent?.parent as Y.XmlElement)
  }
  const points = [...itemsOf(list)].filter(point => !point.deleted || Y.isDeleted(deleteSet, point.id))
  const first = points.map(elementIn).map(find).find(Boolean)
  if (!first) return []
  const all: MovedPoint[] = []
  let above: Y.XmlElement | null = null
  for (const point of points) {
    const element = elementIn(point)
    if (!element) continue
    if (point.deleted) {
      above = find(element) ?? above
      continue
    }
    const moved = element.clone() as Y.XmlElement
    const parent = (above ?? first).parent as Y.XmlElement
    const index = parent.toArray().indexOf(above ?? first) + (above ? 1 : 0)
    parent.insert(index, [moved])
    point.delete(change)
    const to = (moved._item as Y.Item).id
    all.push({ from: point.id, to, length: Y.getState(change.doc.store, to.client) - to.clock })
    above = moved
  }
  return all
}

export function removeFrom({ clients }: DeleteSet, { client, clock }: Y.ID, length = 1): void {
  const ranges = (clients.get(client) ?? []).flatMap(range => {
    const end = range.clock + range.len
    if (clock + length <= range.clock || clock >= end) return range
    const parts = [
      { clock: range.clock, len: clock - range.clock },
      { clock: clock + length, len: end - clock - length },
    ]
    return parts.filter(({ len }) => len > 0)
  })
  // The library fails over a list without any.
  if (ranges.length) clients.set(client, ranges)
  else clients.delete(client)
}

/** The letter that steps back and forth have put in the place of this one. */
function findRestored(doc: Y.Doc, letter: Y.ID): Y.ID {
  const { id, redone } = Y.getItem(doc.store, letter) as Y.Item | (Y.GC & { redone?: null })
  return redone ? findRestored(doc, Y.createID(redone.client, redone.clock + letter.clock - id.clock)) : letter
}

/** What others have done since with the words that this step wrote: its own ones are still its own where they stand now. */
function followWritten(change: Y.Transaction, fragment: Y.XmlFragment, step: Step): void {
  const { doc } = change
  const { insertions, deletions } = step
  const lineage = lineageOf(fragment)
  lineage.read(fragment, new Set())
  const elsewhere = Y.createDeleteSet()
  Y.iterateDeletedStructs(change, insertions, ({ id, length, deleted }) => {
    for (let clock = id.clock; deleted && clock < id.clock + length; clock++) {
      const letter = Y.createID(id.client, clock)
      // What the library has forgotten may be more than this step.
      if (!Y.isDeleted(insertions, letter)) continue
      const all = lineage.findAll(letter)
      const isLive = (each: Y.ID) => findLive(doc, each) !== null
      // What the step itself had put there stays where others want it, and gone where they have taken it away.
      const isMoved = all.some(each => Y.isDeleted(deletions, each))
      if (isMoved && !all.some(isLive)) for (const each of all) removeFrom(deletions, each)
      const present = (isMoved ? [findRestored(doc, letter)] : all).find(isLive)
      if (!present) continue
      const ranges = elsewhere.clients.get(present.client) ?? []
      ranges.push({ clock: present.clock, len: 1 })
      elsewhere.clients.set(present.client, ranges)
    }
  })
  step.insertions = Y.mergeDeleteSets([insertions, elsewhere])
}

/** Of a line that was moved while somebody else had just begun a word in it: the first letters of that stay with the rest. */
function leaveBegunWords(change: Y.Transaction, fragment: Y.XmlFragment, { insertions }: Step): void {
  const lineage = lineageOf(fragment)
  const isOfStep = (letter: Y.ID) => Y.isDeleted(insertions, letter)
  const isOwn = (letter: Y.ID) => lineage.findAll(letter)[0]?.client === change.doc.clientID
  const texts = new Set<Y.XmlText>()
  Y.iterateDeletedStructs(change, insertions, item => {
    if (item instanceof Y.Item && !item.deleted && item.parent instanceof Y.XmlText) texts.add(item.parent)
  })
  for (const text of texts) {
    let next: Y.ID | null = null
    for (const { id, content, deleted, length } of [...itemsOf(text)].reverse()) {
      if (deleted || !(content instanceof Y.ContentString)) continue
      for (let at = length - 1; at >= 0; at--) {
        const letter = Y.createID(id.client, id.clock + at)
        const isBeforeOthers = next !== null && !isOfStep(next) && isOfStep(letter) && content.str[at] !== ' '
        if (isBeforeOthers && !isOwn(letter) && lineage.isNext(change, letter, next as Y.ID))
          removeFrom(insertions, letter)
        next = letter
      }
    }
  }
}

/** Completes the steps back of one editor. */
export function openStepsBack(manager: Y.UndoManager) {
  const { doc } = manager
  let step: Step | undefined
  /** Those before it. */
  let earlier: Step[] = []
  /** What the letters stand for that it has brought. */
  let restored: Copy[] = []
  let isRestored = false
  let moved: MovedPoint[] = []
  const findStack = () => (manager.undoing ? manager.undoStack : manager.redoStack)

  const begin = (change: Y.Transaction) => {
    if (change.origin !== manager) return
    const stack = findStack()
    step = stack.at(-1)
    const fragment = manager.scope[0] as Y.XmlFragment
    if (step) followWritten(change, fragment, step)
    if (step) leaveBegunWords(change, fragment, step)
    restored = step ? restoreElsewhere(change, fragment, step) : []
    isRestored = false
    moved = []
    // Where others have changed all that the step had written, the library would take back the one before: other words.
    earlier = stack.splice(0, stack.length - 1)
  }
  /** After all that the library restores has come. */
  const follow = (change: Y.Transaction) => {
    if (step && !isRestored) restored.push(...followRestored(change, manager.scope[0] as Y.XmlFragment, step.deletions))
    isRestored = true
  }
  const bringEarlier = ({ origin }: Y.Transaction) => {
    if (origin === manager) findStack().unshift(...earlier.splice(0))
  }
  /** What brings the list back neither removes them nor brings them twice: it moves them as well. */
  const forgetMoved = ({ stackItem }: { stackItem: Step }) => {
    if (!moved.length) return
    // The given one belongs to the change, which others are still to be told of.
    stackItem.deletions = Y.mergeDeleteSets([stackItem.deletions])
    for (const { from, to, length } of moved) {
      removeFrom(stackItem.deletions, from)
      removeFrom(stackItem.insertions, to, length)
    }
    moved = []
  }
  doc.on('beforeTransaction', begin)
  doc.on('beforeObserverCalls', bringEarlier)
  manager.on('stack-item-added', forgetMoved)
  return {
    /** Before the step removes what it had written, after all that comes back has come. */
    prepareRemoval(item: Y.Item): void {
      doc.transact(change => {
        follow(change)
        moved.push(...movePointsToRestored(change, item))
      })
    },
    /**
     * Whoever takes back that a line became a heading gets the former one again. What others have written since goes there, too.
     * Answers whether nothing of it is left here.
     */
    moveToRestored({ content }: Y.Item): boolean {
      const text = content instanceof Y.ContentType ? content.type : null
      if (!(text instanceof Y.XmlText)) return false
      doc.transact(change => restored.push(...moveLetters(change, manager.scope[0] as Y.XmlFragment, text)))
      return text.length === 0
    },
    /** At the end of a step back. */
    noteRestored(change: Y.Transaction, fragment: Y.XmlFragment): void {
      follow(change)
      keepRestoredOnce(change, fragment, restored)
      // What others have typed behind these letters goes along.
      bringAlong(change, fragment, lineageOf(fragment), restored)
      const notes = [...restored, ...notePutBack(restored)]
      if (restored.length) lineageOf(fragment).know(writeNotes(change, fragment, notes), restored)
    },
    /** In the midst of a step back: what that had written, and those before it that were not taken back. */
    getSteps: () => ({
      written: step?.insertions ?? Y.createDeleteSet(),
      earlier: manager.undoing ? earlier : manager.undoStack,
    }),
    destroy() {
      doc.off('beforeTransaction', begin)
      doc.off('beforeObserverCalls', bringEarlier)
      manager.off('stack-item-added', forgetMoved)
    },
  }
}
