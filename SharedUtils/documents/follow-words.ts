/** Letters go along with those among which they were written, wherever somebody else puts these at the same moment. */
import * as Y from 'yjs'
import { beginLine, isPoint, noteBegun } from './begun-lines'
import {
  type Copy,
  findNotes,
  type Lineage,
  lineageOf,
  maxNeighbours,
  maxWaiting,
  type Stray,
  writeNotes,
} from './copies'
import {
  findLive,
  firstExactId,
  follow,
  insertBehind,
  isExactLetter,
  isNext,
  nameOf,
  removeLetters,
  type SentUpdate,
} from './letters'
import { readArranged, readSpared } from './removals'
import { itemsOf, textsIn } from './texts'

/** Fewer letters were typed while the line was taken away, and would stay as a shred of a word. */
const minLettersOfLine = 20

interface PlaceInText {
  text: Y.XmlText
  behind: Y.ID | null
}

/** Somebody was about to type a word when these came behind its first letters: they belong behind all of it. */
function findEndOfWord(
  change: Y.Transaction,
  lineage: Lineage,
  letter: Y.ID,
  { id, next }: Pick<Stray, 'id' | 'next'>,
): Y.ID {
  if (lineage.isNext(change, letter, id)) return letter
  const known = next ? lineage.findAll(next) : []
  let end = letter
  for (let count = 0; count < maxNeighbours; count++) {
    const item = Y.getItem(change.doc.store, end) as Y.Item
    let { right } = item
    while (right && (right.deleted || !right.countable)) right = right.right
    const isInside = end.clock < item.lastId.clock
    const behind: Y.ID | undefined = isInside ? Y.createID(end.client, end.clock + 1) : right?.id
    if (!behind || !lineage.isNext(change, end, behind) || known.some(each => Y.compareIDs(each, behind))) return end
    end = behind
  }
  return end
}

/** Where these letters belong now: those beside which they were written stand elsewhere. */
export function findPlace(
  change: Y.Transaction,
  lineage: Lineage,
  { id, origin, rightOrigin, next }: Stray,
): PlaceInText | null {
  const { store } = change.doc
  function search(start: Y.ID | null, side: 'left' | 'right'): Y.ID | null {
    let letter = start
    for (let count = 0; letter && count < maxNeighbours; count++) {
      const present = lineage.findPresent(change, letter)
      if (present) return present
      const item: Y.Item | Y.GC = Y.getItem(store, letter)
      if (!(item instanceof Y.Item)) return null
      const step: number = side === 'left' ? -1 : 1
      const clock: number = letter.clock + step
      const isInside = clock >= item.id.clock && clock < item.id.clock + item.length
      const next: Y.Item | null = item[side]
      letter = isInside ? Y.createID(letter.client, clock) : next && (side === 'left' ? next.lastId : next.id)
    }
    return null
  }
  const textOf = (id: Y.ID) => Y.getItem(store, id).parent as Y.XmlText
  const left = search(origin, 'left')
  if (left) return { text: textOf(left), behind: findEndOfWord(change, lineage, left, { id, next }) }
  const right = search(rightOrigin, 'right')
  if (!right) return null
  const { left: before } = Y.getItemCleanStart(change, right)
  return { text: textOf(right), behind: before?.lastId ?? null }
}

function readNew({ beforeState }: Y.Transaction, { structs }: SentUpdate): Stray[] {
  return structs.flatMap((struct): Stray | [] => {
    if (!(struct instanceof Y.Item && struct.content instanceof Y.ContentString)) return []
    const { client, clock } = struct.id
    const known = Math.max((beforeState.get(client) ?? 0) - clock, 0)
    if (known >= struct.length) return []
    const id = Y.createID(client, clock + known)
    const origin = known ? Y.createID(client, clock + known - 1) : struct.origin
    const parent = struct.parent instanceof Y.ID ? struct.parent : null
    const { rightOrigin } = struct
    return { id, words: struct.content.str.slice(known), origin, rightOrigin, next: rightOrigin, parent }
  })
}

/** Texts that came without words. */
function readBegun({ structs }: SentUpdate): Y.ID[] {
  const items = structs.filter(struct => struct instanceof Y.Item)
  const withWords = new Set(
    items.flatMap(({ content, parent }) =>
      content instanceof Y.ContentString && parent instanceof Y.ID ? nameOf(parent) : [],
    ),
  )
  return items.flatMap(({ id, content }) => {
    const isText = content instanceof Y.ContentType && content.type instanceof Y.XmlText
    return isText && isExactLetter(id) && !withWords.has(nameOf(id)) ? id : []
  })
}

type IsUnheard = (id: Y.ID) => boolean

interface Arrival {
  update: SentUpdate
  /** Whoever took their line away had not heard of them. */
  isUnheard: IsUnheard
  /** The other copy, which was left where this one was taken away. */
  findStanding: (id: Y.ID) => Y.ID | null
  /** Where all texts meet. */
  isAll: boolean
}

/** Those that were written beside letters that match, or beside others of them. */
function findBeside(strays: readonly Stray[], matches: (letter: Y.ID | null) => boolean): Stray[] {
  const letters = new Set<string>()
  const found = new Set<Stray>()
  for (let count = -1; count < found.size; ) {
    count = found.size
    for (const stray of strays) {
      const { id, words, origin, rightOrigin } = stray
      const neighbour = origin ?? rightOrigin
      if (found.has(stray) || !(matches(neighbour) || (neighbour && letters.has(nameOf(neighbour))))) continue
      found.add(stray)
      for (let at = 0; at < words.length; at++) letters.add(nameOf(Y.createID(id.client, id.clock + at)))
    }
  }
  return [...found]
}

/** First those whose neighbour stands somewhere: a step back restores a line in any order. */
function* fromNeighbours(change: Y.Transaction, lineage: Lineage, strays: readonly Stray[]): Generator<Stray> {
  const isBesideOther = ({ origin, rightOrigin }: Stray) => {
    const neighbour = origin ?? rightOrigin
    return neighbour !== null && lineage.findPresent(change, neighbour) !== null
  }
  let rest = [...strays]
  while (rest.length) {
    const later: Stray[] = []
    for (const stray of rest)
      if (isBesideOther(stray)) yield stray
      else later.push(stray)
    if (later.length === rest.length) yield later.shift() as Stray
    rest = later
  }
}

/**
 * Brings letters to where the words went among which they were written. Answers with those that stand somewhere now, by the
 * last letter of each run.
 */
export function followWords(change: Y.Transaction, fragment: Y.XmlFragment, arrival: Arrival): Set<string> {
  const { update, isUnheard, findStanding, isAll } = arrival
  const { doc, beforeState } = change
  const lineage = lineageOf(fragment)
  lineage.read(fragment, findNotes(change, fragment))
  lineage.sent = update.structs
  if (isAll) lineage.noteTakenBack(change, update, readSpared(change, fragment))
  const isKnown = ({ client, clock }: Y.ID) => clock < (beforeState.get(client) ?? 0)
  /** Whoever has put words elsewhere takes along what others write there, and need not wait until all texts have met. */
  const hasMoved = (letter: Y.ID | null) => {
    const present = letter && !findLive(doc, letter) && lineage.findPresent(change, letter)
    return present ? present.client === doc.clientID : false
  }
  const arrived = readNew(change, update).filter(({ id }) => !findLive(doc, id))
  const strays = isAll
    ? arrived.filter(({ id }) => isUnheard(id))
    : findBeside(
        arrived.filter(({ id }) => !Y.isDeleted(update.ds, id)),
        hasMoved,
      )
  const begun = isAll ? readBegun(update).filter(id => !findLive(doc, id) && isUnheard(id)) : []
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([change.deleteSet]), item => {
    const type = item instanceof Y.Item && item.content instanceof Y.ContentType ? item.content.type : null
    // Somebody is about to write in a point of a list.
    const isBegun = type instanceof Y.XmlText && !type._start && isPoint(type.parent?.parent)
    if (isBegun && isKnown(item.id) && isExactLetter(item.id) && isUnheard(item.id)) begun.push(item.id)
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString && item.parent instanceof Y.XmlText)) return
    const standing = readStrays(change, item, findStanding)
    strays.push(...standing)
    if (standing.length) return
    // It went with its line, or those who have taken it away say that they did not mean to.
    const isLost = item.parent._item?.deleted || Y.isDeleted(update.ds, item.lastId)
    if (!isLost || !isKnown(item.id) || !isUnheard(item.lastId)) return
    // Whoever took the line away may have heard of the first letters of a word.
    let at = 0
    while (!isUnheard(Y.createID(item.id.client, item.id.clock + at))) at++
    strays.push(strayOf(item, at))
  })
  const found = new Set<string>()
  const moved: Copy[] = []
  const isArranged = readArranged(change, fragment)
  for (const stray of fromNeighbours(change, lineage, strays)) {
    const { id, words } = stray
    const last = Y.createID(id.client, id.clock + words.length - 1)
    // Of pages that don't say what they write anew nothing more is known.
    const isWhole = !isExactLetter(id)
    const missing = isWhole ? (lineage.findPresent(change, last) ? [] : [stray]) : findMissing(change, lineage, stray)
    const astray = missing.flatMap(part => bringBack(change, lineage, part, moved, fragment, isArranged(part.id)) ?? [])
    if (!astray.length) found.add(nameOf(last))
    else if (isAll && id.client >= firstExactId) lineage.waiting.push(...astray)
  }
  // Behind the words: the line above may have come with them.
  for (const id of begun) {
    if (isAll) noteBegun(change, fragment, lineage, id)
    else beginLine(change, fragment, lineage, { origin: null, rightOrigin: null, parent: id })
    found.add(nameOf(id))
  }
  if (isAll)
    lineage.waiting = lineage.waiting
      .filter(stray => !lineage.findPresent(change, stray.id) && bringBack(change, lineage, stray, moved))
      .slice(-maxWaiting)
  /** What was joined to a line stands behind the first letters of a word that somebody else is typing there. */
  const isBehindOwn = ({ left }: Y.Item) => {
    let before = left
    while (before?.deleted) before = before.left
    return before?.id.client === doc.clientID
  }
  const isTypedNow = (item: Y.Item) =>
    !isKnown(item.id) && !lineage.isCopy(item.id) && (hasMoved(item.origin) || isBehindOwn(item))
  /** Somebody is typing a word here. Those who have just put its first letters elsewhere have not heard of these. */
  const isRestOfWord = ({ id, origin }: Y.Item) => {
    if (!origin || id.client !== doc.clientID || lineage.isCopy(id) || !lineage.isNext(change, origin, id)) return false
    const present = findLive(doc, origin) ? null : lineage.findPresent(change, origin)
    return present !== null && !isKnown(present)
  }
  // Where all texts meet, what stands there twice goes first.
  if (!isAll) bringAlong(change, fragment, lineage, moved, item => isTypedNow(item) || isRestOfWord(item))
  for (const { of } of moved) found.add(nameOf(of))
  if (!isAll) lineage.keepForNow(moved)
  if (moved.length) lineage.know(writeNotes(change, fragment, moved), moved)
  lineage.sent = []
  return found
}

const strayOf = (
  { id: { client, clock }, length, content, origin, rightOrigin, left, right, parent }: Y.Item,
  at = 0,
): Stray => ({
  id: Y.createID(client, clock + at),
  words: (content as Y.ContentString).str.slice(at),
  // What stands before the first word of a line may have come later.
  origin: at ? Y.createID(client, clock + at - 1) : (origin ?? (rightOrigin ? null : (left?.lastId ?? null))),
  rightOrigin: rightOrigin ?? right?.id ?? null,
  // Of what was written in one go the rest was known.
  next: rightOrigin ?? (right && isNext({ client, clock }, length, right.id) ? right.id : null),
  parent: (parent as Y.XmlText)._item?.id ?? null,
})

/** Letters of this item that belong where their other copy stood. */
function readStrays({ doc }: Y.Transaction, item: Y.Item, findStanding: Arrival['findStanding']): Stray[] {
  const strays: Stray[] = []
  let last: Y.ID | null = null
  for (let at = 0; at < item.length; at++) {
    const standing = findStanding(Y.createID(item.id.client, item.id.clock + at))
    const letter = (item.content as Y.ContentString).str[at] as string
    if (standing && last && isNext(last, 1, standing)) (strays.at(-1) as Stray).words += letter
    else if (standing) {
      const isPlaceKnown = (Y.getItem(doc.store, standing) as Y.Item | Y.GC) instanceof Y.Item
      const place = isPlaceKnown && { origin: standing, rightOrigin: standing, next: null }
      strays.push({ ...strayOf(item, at), words: letter, ...place })
    }
    last = standing
  }
  return strays
}

/** Those of them that stand nowhere. */
function findMissing(change: Y.Transaction, lineage: Lineage, stray: Stray): Stray[] {
  const missing: Stray[] = []
  let isMissing = false
  for (let at = 0; at < stray.words.length; at++) {
    const id = Y.createID(stray.id.client, stray.id.clock + at)
    const wasMissing = isMissing
    isMissing = !lineage.findPresent(change, id)
    const last = missing.at(-1)
    const letter = stray.words[at] as string
    if (isMissing && wasMissing && last) last.words += letter
    else if (isMissing)
      missing.push({ ...stray, id, words: letter, origin: at ? Y.createID(id.client, id.clock - 1) : stray.origin })
  }
  return missing
}

/** Of what was taken away before nobody knows. */
function isSpace({ doc }: Y.Transaction, letter: Y.ID): boolean {
  const item: Y.Item | Y.GC = Y.getItem(doc.store, letter)
  if (!(item instanceof Y.Item && item.content instanceof Y.ContentString)) return false
  return /\s/.test(item.content.str[letter.clock - item.id.clock] ?? '')
}

/** Whoever took the line away had heard of the first letters of a word: its end would stay as a shred. The others are whole. */
function partRest(stray: Stray): [rest: Stray | null, others: Stray | null] {
  const { id, words } = stray
  const length = words.match(/^\S*\s*/)?.[0].length ?? 0
  if (length >= minLettersOfLine) return [null, stray]
  if (length === words.length) return [stray, null]
  const origin = Y.createID(id.client, id.clock + length - 1)
  const others = { ...stray, id: Y.createID(id.client, id.clock + length), words: words.slice(length), origin }
  return [{ ...stray, words: words.slice(0, length) }, others]
}

/** Answers with what of it still stands nowhere. */
function bringBack(
  change: Y.Transaction,
  lineage: Lineage,
  stray: Stray,
  moved: Copy[],
  /** Where a line of their own may begin. */
  fragment?: Y.XmlFragment,
  /** A step back brings whole words. */
  isWhole = false,
): Stray | null {
  const { origin } = stray
  const isWord = origin && (isSpace(change, origin) || Y.isDeleted(lineage.takenBack, origin))
  const isRest = origin && !isWord && !isWhole && lineage.isNext(change, origin, stray.id)
  const found = findPlace(change, lineage, stray)
  const isAlone = fragment && stray.id.client >= firstExactId
  const [rest, kept] = !found && isAlone && isRest ? partRest(stray) : [null, stray]
  if (!kept) return rest
  const place = found ?? (isAlone ? { text: beginLine(change, fragment, lineage, kept), behind: null } : null)
  if (!place) return stray
  const { id: of, words } = kept
  const copy = { id: insertBehind(change, place.text, place.behind, words), length: words.length, of }
  moved.push(copy)
  lineage.add(copy)
  const item = findLive(change.doc, of)
  if (item) {
    lineage.left.add(item.parent as Y.XmlText)
    removeLetters(change, of, words.length)
  }
  return rest
}

/** Whether somebody has put something between these two, and knew both. Pages with former code don't say what they knew. */
function isWrittenBetween(lineage: Lineage, letter: Y.ID, next: Y.Item): boolean {
  const isGuess = ({ id }: Y.Item) => !isExactLetter(id) && !lineage.isCopy(id)
  /** The later one, and what stood before it and is gone: whoever wrote before that knew both as well. */
  const known = [next]
  for (let { left } = next; left && !Y.compareIDs(left.lastId, letter); { left } = left) {
    const { deleted, rightOrigin } = left
    const isKnown = rightOrigin && known.some(({ id, length }) => follow(rightOrigin, id, length, id))
    if (!deleted && (isGuess(left) || isKnown)) return true
    if (isKnown) known.push(left)
  }
  return false
}

/** Whether words from further down were put between these two by somebody who had not heard of the second one. */
function isBehindJoined(lineage: Lineage, change: Y.Transaction, { id, origin, left, parent }: Y.Item): boolean {
  if (!origin || lineage.isCopy(id)) return false
  const wasElsewhere = (letter: Y.ID) =>
    (Y.getItem(change.doc.store, letter) as Y.Item | (Y.GC & { parent?: null })).parent !== parent
  for (let item = left; item && !Y.compareIDs(item.lastId, origin); item = item.left) {
    if (item.deleted || !Y.compareIDs(item.origin, origin) || lineage.isNext(change, origin, item.id)) continue
    if (lineage.findAll(item.id).some(wasElsewhere)) return true
  }
  return false
}

/** Whether this letter stands behind those, by whatever lies between them. */
function isWrittenBehind({ doc: { store } }: Y.Transaction, letter: Y.ID, { id, length }: Y.Item): boolean {
  let place: Y.ID | null = letter
  for (let count = 0; place && count < maxNeighbours; count++) {
    if (follow(place, id, length, id)) return true
    const item: Y.Item | Y.GC = Y.getItem(store, place)
    place = item instanceof Y.Item ? item.origin : null
  }
  return false
}

/** Whether it was written at the start of a line, whose first words went further up. */
function hasLostNext(change: Y.Transaction, fragment: Y.XmlFragment, lineage: Lineage, item: Y.Item): boolean {
  const { rightOrigin, origin, deleted, content, parent, id } = item
  if (deleted || origin || !rightOrigin || !(content instanceof Y.ContentString)) return false
  if (!(id.client >= firstExactId || lineage.isCopy(id)) || findLive(change.doc, rightOrigin)) return false
  const next = lineage.findPresent(change, rightOrigin)
  const above = next && findLive(change.doc, next)?.parent
  if (!above || above === parent) return false
  const texts = [...textsIn(fragment)]
  return texts.indexOf(above as Y.XmlText) < texts.indexOf(parent as Y.XmlText)
}

/** Letters that were written behind one which somebody else has put elsewhere, without having heard of them. */
export function bringAlong(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  lineage: Lineage,
  moved: Copy[],
  mayFollow: (item: Y.Item) => boolean = () => true,
): void {
  const { doc } = change
  const texts = new Set<Y.XmlText>()
  for (const type of change.changed.keys() as Iterable<unknown>) if (type instanceof Y.XmlText) texts.add(type)
  for (const { of } of lineage.read(fragment, findNotes(change, fragment)))
    for (const id of lineage.findAll(of)) {
      const item = id.clock < Y.getState(doc.store, id.client) ? Y.getItem(doc.store, id) : null
      if (item?.parent instanceof Y.XmlText) texts.add(item.parent)
    }
  for (const text of texts) {
    if (text._item?.deleted) continue
    // The last one first: each was written before the next one.
    for (const item of [...itemsOf(text)].reverse())
      if (hasLostNext(change, fragment, lineage, item) && mayFollow(item))
        bringBack(change, lineage, strayOf(item), moved)
    let before: Y.ID | null = null
    /** What stood right before and went along. */
    let along: Y.ID | null = null
    /** Behind which letters those stand that went along in a row: they keep their order. */
    const row = new Set<string>()
    for (const item of [...itemsOf(text)]) {
      const { deleted, content, origin, id } = item
      if (deleted || !(content instanceof Y.ContentString)) continue
      const last: Y.ID | null = before
      const first: Y.ID | null = along
      before = item.lastId
      along = null
      if (!origin || !(id.client >= firstExactId || lineage.isCopy(id))) continue
      if ((last && Y.compareIDs(origin, last)) || !mayFollow(item) || isWrittenBetween(lineage, origin, item)) continue
      if (findLive(doc, origin)) {
        // Somebody else has begun to write behind the first letters of a word.
        if (!lineage.isNext(change, origin, id) && !isBehindJoined(lineage, change, item)) continue
      } else {
        const present = lineage.findPresent(change, origin)
        if (!present || (last && Y.compareIDs(present, last)) || lineage.isStaying(id)) continue
        // One has put these words behind those, and somebody else those behind these.
        if (isWrittenBehind(change, present, item)) continue
        // They were taken away and brought back right there.
        if (Y.getItem(doc.store, present).parent === text && isWrittenBetween(lineage, present, item)) continue
      }
      const stray = strayOf(item)
      const isOfRow = first && row.has(nameOf(origin))
      if (!isOfRow) row.clear()
      if (bringBack(change, lineage, isOfRow ? { ...stray, origin: first } : stray, moved)) continue
      row.add(nameOf(origin)).add(nameOf(item.lastId))
      before = last
      along = item.lastId
    }
  }
}
