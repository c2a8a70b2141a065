/**
 * What the library for shared texts lacks, as far as it concerns the text alone: store and server need it as well. What needs the
 * editor begins in `client/documents/schema/shared-writing.ts`. What both are to keep: nobody's words vanish, none stand there
 * twice, a step back takes only one's own, and all devices end with the same text.
 *
 * Whoever makes a heading or a list of a line puts another in its place. What somebody else was writing in the former one
 * would go with it: the end of a word on a slow connection, and all that was written while one of them had none. Letters follow
 * their neighbours by the notes of `copies.ts`. Where there are none, the words of the lines tell which one goes on.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { isPoint, keepPointsWhole } from './begun-lines'
import { hasNotes } from './copies'
import { removeDoubles, removeReplaced } from './doubles'
import { followWords } from './follow-words'
import { noteCopies } from './guess-copies'
import { isExactLetter, isFromExact, nameOf, removeLetters } from './letters'
import { putInOrder } from './order'
import { type Neighbour, openGoneLists, putBeside, withoutRest } from './points'
import { findRemovedHere, followRemovals, noteSpared, readSpared, readStanding } from './removals'
import { findNewTexts, itemsOf, readText, withoutSigns } from './texts'
import { findTextsOfTwins, joinTwins, noteReplacement, openSameLines, removeLine } from './twins'

interface Part {
  words: string
  /** Whoever replaced the line had not heard of it. */
  isUnheard: boolean
}
/** The text that stands for a line now, and where it begins to say the same. */
interface Successor {
  text: Y.XmlText
  at: number
}
interface LostLine {
  parts: Part[]
  successor?: Successor | undefined
  /** Of a point in a list that is gone: what stands above or below it in the new one. */
  neighbour?: Neighbour | null
  /** Among the lines of the document. */
  index: number
  /** Among the points of its list. */
  order?: number
}
type DeleteSet = Y.Transaction['deleteSet']
type IsUnheard = (id: Y.ID) => boolean

/** Fewer letters were typed while the line was taken away, and would stay as a shred of a word. */
const minLettersOfLine = 20

/**
 * Of these lines the one that goes on with the words of a line that is gone, and where in it they begin: before it, where such
 * signs went. Among `gone` those that say the same each have their own.
 */
export function findContinuation(
  gone: readonly string[],
  index: number,
  lines: readonly string[],
): { index: number; at: number } | null {
  const line = gone[index] ?? ''
  const parts = [line, withoutSigns(line)]
  const earlier = gone.slice(0, index).filter(words => words === line).length
  const find = (isContinued: (words: string, part: string) => boolean) => {
    for (const part of parts) {
      const found = lines.flatMap((words, index) =>
        isContinued(words, part) ? { index, at: words.lastIndexOf(part) - (line.length - part.length) } : [],
      )
      if (found.length) return found[earlier] ?? found[0]
    }
    return undefined
  }
  return find((words, part) => words === part) ?? find((words, part) => part !== '' && words.includes(part)) ?? null
}

/** As it was before. */
function readParts(
  text: Y.XmlText,
  { beforeState }: Y.Transaction,
  deleteSet: DeleteSet,
  isUnheard: IsUnheard,
): Part[] {
  const parts: Part[] = []
  for (const { id, content, deleted } of itemsOf(text)) {
    const wasThere = id.clock < (beforeState.get(id.client) ?? 0) && (!deleted || Y.isDeleted(deleteSet, id))
    if (!(content instanceof Y.ContentString && wasThere)) continue
    for (const [at, letter] of content.str.split('').entries()) {
      const isNew = isUnheard(Y.createID(id.client, id.clock + at))
      const last = parts.at(-1)
      if (last?.isUnheard === isNew) last.words += letter
      else parts.push({ words: letter, isUnheard: isNew })
    }
  }
  return parts
}

const heardIn = (parts: readonly Part[]): string => parts.map(part => (part.isUnheard ? '' : part.words)).join('')

function findIndex(fragment: Y.XmlFragment, text: Y.XmlText): number {
  let item = text._item
  while (item && item.parent !== fragment) item = (item.parent as Y.XmlElement)._item
  let index = 0
  for (let before = item; before; before = before.left) if (!before.deleted) index += before.length
  return index
}

/** Of a line that is gone because somebody else had put the same in its place. */
export function findTwin(text: Y.XmlText, words: string, findSameLine = openSameLines()): Successor | null {
  if (!words) return null
  const texts = findTextsOfTwins(text)
  const found = findContinuation([words], 0, texts.map(readText))
  if (found) return { text: texts[found.index] as Y.XmlText, at: found.at }
  const same = findSameLine(text, words)
  return same ? { text: same, at: readText(same).indexOf(words) } : null
}

/** Nobody makes a list of more lines at the same moment as somebody else. */
const maxComparisons = 10_000
function noteReplacements(transaction: Y.Transaction): void {
  const texts = findNewTexts(transaction)
  const gone: Y.XmlText[] = []
  const deleteSet = Y.mergeDeleteSets([transaction.deleteSet])
  Y.iterateDeletedStructs(transaction, deleteSet, struct => {
    const type = struct instanceof Y.Item && struct.content instanceof Y.ContentType && struct.content.type
    if (type instanceof Y.XmlText) gone.push(type)
  })
  if (!gone.length || gone.length * Math.max(gone.length, texts.length) > maxComparisons) return
  const lines = texts.map(readText)
  const known = gone.map(text => heardIn(readParts(text, transaction, deleteSet, () => false)))
  for (const [index, text] of gone.entries()) {
    const found = findContinuation(known, index, lines)
    if (found) noteReplacement(transaction, text, known[index] as string, texts[found.index] as Y.XmlText)
  }
}

interface Authorship {
  /** Whoever sent this change can't have read it. */
  isUnheard: IsUnheard
  /** Probably nobody has read it yet: that counts where the line goes on in another one, which lacks it. */
  isNews: IsUnheard
}
function findLost(
  fragment: Y.XmlFragment,
  transaction: Y.Transaction,
  { isUnheard, isNews }: Authorship,
  followed: ReadonlySet<string>,
): LostLine[] {
  const isLost = (id: Y.ID) => isUnheard(id) || isNews(id)
  const texts = new Set<Y.XmlText>()
  const gone: Y.XmlText[] = []
  const deleteSet = Y.mergeDeleteSets([transaction.deleteSet])
  Y.iterateDeletedStructs(transaction, deleteSet, struct => {
    if (!(struct instanceof Y.Item) || followed.has(nameOf(struct.lastId))) return
    if (struct.content instanceof Y.ContentType && struct.content.type instanceof Y.XmlText) {
      gone.push(struct.content.type)
      // Somebody is about to write there.
      if (!struct.content.type._start && isUnheard(struct.id)) texts.add(struct.content.type)
    }
    if (!(struct.content instanceof Y.ContentString && isLost(struct.lastId))) return
    if (struct.parent instanceof Y.XmlText && struct.parent._item?.deleted) texts.add(struct.parent)
  })
  if (!texts.size) return []
  // Or it was joined to another one.
  const joined = [...transaction.changed.keys()].flatMap((type: unknown) =>
    type instanceof Y.XmlText && !type._item?.deleted ? type : [],
  )
  const present = [...findNewTexts(transaction), ...joined]
  const lines = present.map(readText)
  const known = gone.map(text => heardIn(readParts(text, transaction, deleteSet, isLost)))
  const findSuccessor = (text: Y.XmlText): Y.XmlText | undefined => {
    const index = gone.indexOf(text)
    const found = known[index] ? findContinuation(known, index, lines) : null
    spend(present.length)
    return found ? present[found.index] : undefined
  }
  const lists = openGoneLists(deleteSet, findSuccessor)
  const findSameLine = openSameLines()
  const lost = [...texts].flatMap((text): LostLine | [] => {
    spend(present.length)
    const parts = readParts(text, transaction, deleteSet, isLost)
    const all = parts.map(({ words }) => words).join('')
    const { id } = text._item as Y.Item
    const isPresent = lines.some(words => words.includes(all))
    if ((isUnheard(id) || (isNews(id) && !isPresent)) && lists.isPoint(text)) {
      const { neighbour, order } = lists.findPlace(text)
      const words = neighbour ? withoutRest(all, neighbour) : all
      // Where the whole list is gone, it may be a part of a line that came back.
      const isKnown = neighbour ? lines.includes(words) : lines.some(line => line.trim() && words.includes(line.trim()))
      if ((withoutSigns(words).trim() || (neighbour && !all)) && !isKnown)
        return { parts: [{ words, isUnheard: true }], neighbour, index: findIndex(fragment, text), order }
    }
    if (isPresent) return []
    const found = findContinuation(known, gone.indexOf(text), lines)
    const successor = found
      ? { text: present[found.index] as Y.XmlText, at: found.at }
      : findTwin(text, known[gone.indexOf(text)] ?? '', findSameLine)
    const index = findIndex(fragment, text)
    if (successor) return { parts, successor, index }
    const unheard = readParts(text, transaction, deleteSet, isUnheard).filter(part => part.isUnheard)
    const isLong = unheard.reduce((sum, { words }) => sum + words.length, 0) >= minLettersOfLine
    return isLong ? { parts: unheard, index } : []
  })
  // All are put to the same place, the last one first.
  return lost.sort((one, other) => (other.order ?? 0) - (one.order ?? 0))
}

function putInto({ text, at }: Successor, parts: readonly Part[]): void {
  let place = at
  for (const { words, isUnheard } of parts) {
    if (isUnheard) text.insert(Math.min(Math.max(place, 0), text.length), words)
    place += words.length
  }
}

function putBack(fragment: Y.XmlFragment, { parts, successor, neighbour, index }: LostLine): void {
  if (successor) {
    putInto(successor, parts)
    return
  }
  const words = parts.map(part => part.words).join('')
  if (neighbour) {
    putBeside(neighbour, words)
    return
  }
  const line = new Y.XmlElement('paragraph')
  line.insert(0, [new Y.XmlText(words.trim())])
  fragment.insert(index, [line])
}

/** The library remembers where letters stand. Of a text that others have changed it forgets that too late for this step. */
function forgetPlaces({ changed }: Y.Transaction): void {
  for (const { _searchMarker } of changed.keys()) if (_searchMarker) _searchMarker.length = 0
}

/**
 * What the store has of the text. It holds what was typed here last, which the server may not have joined to the rest yet. What that
 * lacks is a change of its own: whoever sent the whole text would take away all that was ever gone.
 */
export function takeInStored(fragment: Y.XmlFragment, content: Uint8Array, origin: unknown): void {
  const doc = fragment.doc as Y.Doc
  Y.applyUpdate(doc, content, origin)
  doc.transact(() => keepPointsWhole([...fragment.createTreeWalker(isPoint)]))
}

/**
 * Takes in what comes from others, and puts back what was written in lines that they had replaced or taken away before they
 * heard of it. Answers whether there was any. `isOurs`: what this copy answers for, so that it is put back once. `isNews`:
 * written a moment ago, or without a connection.
 *
 * Both are one step: whoever goes on writing there finds the whole line in its new place.
 */
export function takeInBesideWords(
  fragment: Y.XmlFragment,
  update: Uint8Array,
  {
    origin,
    isOurs = () => true,
    isNews = () => false,
    joinsTwins = false,
  }: { origin?: unknown; isOurs?: IsUnheard; isNews?: IsUnheard; joinsTwins?: boolean } = {},
): boolean {
  const doc = fragment.doc as Y.Doc
  let removedHere: Y.ID[] = []
  const hasPutBack = doc.transact(transaction => {
    Y.applyUpdate(doc, update)
    forgetPlaces(transaction)
    const texts = joinsTwins ? findNewTexts(transaction) : []
    const sent = Y.decodeUpdate(update)
    const { ds } = sent
    const isExact = isFromExact(sent)
    const isGuessed = joinsTwins && !isExact
    const hasJoined = isGuessed && texts.length > 0 && joinTwins(transaction, texts, ds)
    if (hasJoined) forgetPlaces(transaction)
    const isSparedHere = readSpared(transaction, fragment)
    const findStanding = joinsTwins ? readStanding(transaction, fragment, ds) : () => null
    const isSpared = (id: Y.ID) => isSparedHere(id) || findStanding(id) !== null
    const removed = joinsTwins && isExact ? followRemovals(transaction, fragment, sent, isSpared) : new Set()
    const isUnheard = (id: Y.ID) => isOurs(id) && !removed.has(nameOf(id)) && (!Y.isDeleted(ds, id) || isSpared(id))
    const hasNoted = noteCopies(transaction, fragment, {
      sent: isGuessed && !hasNotes(transaction, fragment) ? ds : null,
    })
    const followed = followWords(transaction, fragment, { update: sent, isUnheard, findStanding, isAll: joinsTwins })
    // Of all others it is known where they belong.
    const isGuess = (id: Y.ID) => !(isExact && isExactLetter(id))
    const authorship = {
      isUnheard: (id: Y.ID) => isUnheard(id) && isGuess(id),
      isNews: (id: Y.ID) => isOurs(id) && isNews(id) && isGuess(id),
    }
    const lost = findLost(fragment, transaction, authorship, followed)
    const since = Y.getState(doc.store, doc.clientID)
    for (const line of lost) putBack(fragment, line)
    if (lost.length) noteCopies(transaction, fragment, { since })
    if (texts.length) noteReplacements(transaction)
    const doubles = joinsTwins ? removeDoubles(transaction, fragment) : null
    const hasReplaced = !joinsTwins && removeReplaced(transaction, fragment)
    for (const text of doubles?.emptied ?? []) removeLine(text, transaction)
    // Pages with former code lose what is being written in a line that moves: there only what stood there twice is put in order.
    const hasOrdered =
      doubles !== null && (isExact || doubles.hasFound) && putInOrder(transaction, fragment, texts, doubles.hasFound)
    const hasMended = keepPointsWhole(transaction.changed.keys())
    // Else the library takes what is written here for that of somebody else with the same number.
    const hasWritten = [
      hasNoted,
      removed.size,
      followed.size,
      lost.length,
      hasJoined,
      hasOrdered,
      hasReplaced,
      hasMended,
      doubles?.hasFound,
    ].some(Boolean)
    if (hasWritten) transaction.local = true
    if (hasWritten && isExactLetter({ client: doc.clientID }) && !joinsTwins) noteSpared(transaction, fragment)
    if (!joinsTwins) removedHere = findRemovedHere(transaction, fragment)
    return hasWritten
  }, origin)
  // A change of its own: this is what was meant here.
  if (removedHere.length)
    doc.transact(transaction => {
      for (const letter of removedHere) removeLetters(transaction, letter, 1)
    })
  return hasPutBack
}
