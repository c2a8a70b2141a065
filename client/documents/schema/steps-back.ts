/**
 * What the library can't restore. A step back takes away what the step had written, and brings what that had taken. Where others
 * have put something else in the place of the line or list since, nothing would come, and the words would be gone.
 */
import * as Y from 'yjs'
import { noteRestored } from '#shared/documents/doubles'
import { findContinuation, writeForOthers } from '#shared/documents/keep-words'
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

/** Letters that had been taken from a line before somebody else put another one in its place, and where they belong in that. */
interface TakenLetters {
  id: Y.ID
  length: number
  place: Y.RelativePosition
}
const takenFrom = new WeakMap<Y.XmlText, TakenLetters[]>()

/** Enter takes the rest of a line from it, for example. Belongs into the change of the others: afterwards their words are unknown. */
export function noteTakenLetters(change: Y.Transaction): void {
  const gone = findGoneTexts(change, change.deleteSet)
  const isGoneNow = ({ id }: Y.Item) => Y.isDeleted(change.deleteSet, id)
  const isTaken = (item: Y.Item) => item.deleted && item.content instanceof Y.ContentString && !isGoneNow(item)
  const parted = gone.filter(text => [...itemsOf(text)].some(isTaken))
  if (!parted.length) return
  const present = findNewTexts(change)
  const lines = present.map(readText)
  const words = gone.map(text => readGone(text, change.deleteSet))
  for (const text of parted) {
    const index = gone.indexOf(text)
    const found = words[index] ? findContinuation(words, index, lines) : null
    if (!found) continue
    let at = found.at
    const taken: TakenLetters[] = []
    for (const item of itemsOf(text)) {
      const { id, length, content } = item
      const successor = present[found.index] as Y.XmlText
      if (isTaken(item))
        taken.push({ id, length, place: Y.createRelativePositionFromTypeIndex(successor, Math.max(at, 0), -1) })
      else if (isGoneNow(item) && content instanceof Y.ContentString) at += length
    }
    takenFrom.set(text, taken)
  }
}

function findPlace(doc: Y.Doc, { id, parent }: Y.Item): Y.AbsolutePosition | null {
  const taken = takenFrom.get(parent as Y.XmlText)
  const found = taken?.find(
    each => each.id.client === id.client && each.id.clock <= id.clock && id.clock < each.id.clock + each.length,
  )
  const place = found && Y.createAbsolutePositionFromRelativePosition(found.place, doc)
  return place && !place.type._item?.deleted ? place : null
}

const readLetters = ({ content }: Y.Item): string => (content instanceof Y.ContentString ? content.str : '')

/** The letters that this step had taken, and that did not come back. */
function findUnrestored(change: Y.Transaction, { insertions, deletions }: Step): Y.Item[] {
  const unrestored: Y.Item[] = []
  Y.iterateDeletedStructs(change, deletions, item => {
    if (!(item instanceof Y.Item && readLetters(item) && item.parent instanceof Y.XmlText)) return
    let last: Y.Item = item
    while (last.redone) last = Y.getItem(change.doc.store, last.redone)
    if (last.deleted && !Y.isDeleted(insertions, item.id)) unrestored.push(item)
  })
  return unrestored
}

/**
 * Puts them into the lines that stand for theirs now. Answers with what has no such line: that must not go where the step had
 * written it anew.
 */
function restoreElsewhere(change: Y.Transaction, step: Step): string[] {
  const unrestored = new Set(findUnrestored(change, step))
  const texts = new Set([...unrestored].map(({ parent }) => parent as Y.XmlText))
  const words: string[] = []
  for (const text of texts)
    for (const item of [...itemsOf(text)].reverse()) {
      if (!unrestored.has(item)) continue
      const place = findPlace(change.doc, item)
      const letters = readLetters(item)
      if (!place) words.push(letters.trim())
      // Whoever made that line may not have heard that they were taken.
      else if (!readText(place.type as Y.XmlText).includes(letters, place.index))
        (place.type as Y.XmlText).insert(place.index, letters)
    }
  return words.filter(Boolean)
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
    writeForOthers(change.doc, () => parent.insert(index, [moved]))
    point.delete(change)
    const to = (moved._item as Y.Item).id
    all.push({ from: point.id, to, length: Y.getState(change.doc.store, to.client) - to.clock })
    above = moved
  }
  return all
}

function countLettersBefore(item: Y.Item): number {
  let count = 0
  for (let { left } = item; left; { left } = left) if (!left.deleted && left.countable) count += left.length
  return count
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

/** Completes the steps back of one editor. */
export function openStepsBack(manager: Y.UndoManager) {
  const { doc } = manager
  let step: Step | undefined
  /** Those before it. */
  let earlier: Step[] = []
  let isPrepared = false
  let unrestored: string[] = []
  let moved: MovedPoint[] = []
  const findStack = () => (manager.undoing ? manager.undoStack : manager.redoStack)

  const begin = ({ origin }: Y.Transaction) => {
    if (origin !== manager) return
    const stack = findStack()
    step = stack.at(-1)
    isPrepared = false
    moved = []
    // Where others have changed all that the step had written, the library would take back the one before: other words.
    earlier = stack.splice(0, stack.length - 1)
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
        if (!isPrepared) unrestored = step ? restoreElsewhere(change, step) : []
        isPrepared = true
        moved.push(...movePointsToRestored(change, item))
        const words = readLetters(item)
        const isNeeded = unrestored.some(gone => gone.includes(words.trim()) || words.includes(gone))
        if (!words.trim() || !isNeeded) return
        // They come anew: what the step has written goes, as its user asked for.
        const text = item.parent as Y.XmlText
        writeForOthers(doc, () => text.insert(countLettersBefore(item) + words.length, words))
      })
    },
    /** At the end of a step back. */
    noteRestored: (change: Y.Transaction, fragment: Y.XmlFragment): void =>
      void (step && noteRestored(change, fragment, step.deletions)),
    /** Of what was written and not taken back, also in the midst of a step back. */
    getEarlier: (): Step[] => (manager.undoing ? earlier : manager.undoStack),
    destroy() {
      doc.off('beforeTransaction', begin)
      doc.off('beforeObserverCalls', bringEarlier)
      manager.off('stack-item-added', forgetMoved)
    },
  }
}
