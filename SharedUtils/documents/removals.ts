/** Whoever takes words away means them wherever somebody else puts them at the same moment, and nothing else. */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { type Copy, findNotes, lineageOf, readNote, writeNotes } from './copies'
import { findLive, follow, isNext, nameOf, overlap, removeLetters, type SentUpdate } from './letters'

/** What stands here for the place of a letter that nobody wanted to take away. */
const spared = Y.createID(0, -1)

/** Others have taken these away, or the line in which they stood: whoever tells of it has not. */
export function noteSpared(change: Y.Transaction, fragment: Y.XmlFragment): void {
  const copies: Copy[] = []
  for (const [client, ranges] of Y.mergeDeleteSets([change.deleteSet]).clients)
    for (const { clock, len } of ranges) copies.push({ id: Y.createID(client, clock), length: len, of: spared })
  if (copies.length) writeNotes(change, fragment, copies)
}

/**
 * Whoever takes one of two copies away leaves the other one. Where all texts meet that may be gone already: so it is named, with a
 * length below zero. Belongs behind the notes of what was written within this change.
 */
export function noteStanding(change: Y.Transaction, fragment: Y.XmlFragment): void {
  const { doc, deleteSet, beforeState } = change
  if (!deleteSet.clients.size) return
  const lineage = lineageOf(fragment)
  lineage.read(fragment, new Set())
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const copies: Copy[] = []
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([deleteSet]), item => {
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString)) return
    for (let at = 0; at < item.length; at++) {
      const id = Y.createID(item.id.client, item.id.clock + at)
      const standing = isNew(id) ? [] : lineage.findAll(id).filter(each => findLive(doc, each))
      const [of] = standing
      if (!of || standing.some(isNew)) continue
      const last = copies.at(-1)
      if (last && isNext(last.id, -last.length, id) && isNext(last.of, -last.length, of)) last.length--
      else copies.push({ id, length: -1, of })
    }
  })
  if (copies.length) writeNotes(change, fragment, copies)
}

/** Of letters that were taken away: those that stood there as well, for whoever did it. `sent`: all that they have taken. */
export function readStanding(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  sent: Y.Transaction['deleteSet'],
): (letter: Y.ID) => Y.ID | null {
  const { store } = change.doc
  const notes = [...findNotes(change, fragment)]
    .flatMap(name => readNote(fragment, name))
    .filter(({ length, of }) => length < 0 && of.clock >= 0 && of.clock - length <= Y.getState(store, of.client))
  return letter => {
    spend(notes.length)
    let found: Y.ID | null = null
    for (const { id, length, of } of notes) {
      const standing = follow(found ?? letter, id, -length, of)
      if (standing) found = standing
    }
    return found && !Y.isDeleted(sent, found) ? found : null
  }
}

/** What stands for the place of letters that somebody has put back where they want them, or elsewhere. */
const [putBack, putElsewhere] = [Y.createID(0, -2), Y.createID(0, -3)]

export const notePutBack = (copies: readonly Copy[]): Copy[] => copies.map(copy => ({ ...copy, of: putBack }))
export const notePutElsewhere = (copies: readonly Copy[]): Copy[] => copies.map(copy => ({ ...copy, of: putElsewhere }))

export const readSpared = (change: Y.Transaction, fragment: Y.XmlFragment) => readNoted(change, fragment, [spared])
export const readPutElsewhere = (change: Y.Transaction, fragment: Y.XmlFragment) =>
  readNoted(change, fragment, [putElsewhere])
export const readArranged = (change: Y.Transaction, fragment: Y.XmlFragment) =>
  readNoted(change, fragment, [putBack, putElsewhere])

function readNoted(change: Y.Transaction, fragment: Y.XmlFragment, as: readonly Y.ID[]): (letter: Y.ID) => boolean {
  const noted = Y.createDeleteSet()
  for (const name of findNotes(change, fragment))
    for (const { id, length, of } of readNote(fragment, name)) {
      if (length <= 0 || !as.some(({ clock }) => clock === of.clock)) continue
      const ranges = noted.clients.get(id.client) ?? []
      ranges.push({ clock: id.clock, len: length })
      noted.clients.set(id.client, ranges)
    }
  const all = Y.mergeDeleteSets([noted])
  return letter => Y.isDeleted(all, letter)
}

/**
 * Whoever takes a letter away means it wherever somebody else puts it at the same moment. So it goes on only if it was still there,
 * and if those who sent this have it, too. Answers with what it has removed.
 */
export function followRemovals(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  { ds: sent, structs }: SentUpdate,
  isSpared: (letter: Y.ID) => boolean,
): Set<string> {
  const { doc, beforeState } = change
  const lineage = lineageOf(fragment)
  lineage.read(fragment, new Set())
  const gone = Y.mergeDeleteSets([change.deleteSet])
  const isNew = (id: Y.ID) => id.clock >= (beforeState.get(id.client) ?? 0)
  const written = new Map<number, { start: number; end: number }>()
  for (const { id, length } of structs) {
    const { start = id.clock } = written.get(id.client) ?? {}
    written.set(id.client, { start, end: id.clock + length })
  }
  /** A change comes again when its answer was lost. What it had put elsewhere stands there since. */
  const isRepeated = (id: Y.ID) => {
    const { start = 0, end = 0 } = written.get(id.client) ?? {}
    return !isNew(id) && start <= id.clock && id.clock < end && !Y.isDeleted(sent, id)
  }
  /** Nobody has taken it away: it came into a line that was gone. */
  const isWaiting = (letter: Y.ID) => lineage.waiting.some(({ id, words }) => follow(letter, id, words.length, id))
  const removed = new Set<string>()
  for (const [client, ranges] of sent.clients)
    for (const { clock, len } of ranges)
      for (let at = clock; at < clock + len; at++) {
        const letter = Y.createID(client, at)
        // What they wrote and took away again stood for something that was elsewhere already.
        if (isNew(letter)) continue
        const all = lineage.findAll(letter)
        // They may have written it anew before, and that one was spared.
        if (all.some(isSpared) || all.some(isRepeated)) continue
        const present = all.filter(id => findLive(doc, id))
        if (!present.length) continue
        const wasThere = all.some(id => !isNew(id) && (Y.isDeleted(gone, id) || findLive(doc, id) || isWaiting(id)))
        // They have put it elsewhere themselves, perhaps into a line that is gone.
        if (wasThere && all.some(id => isNew(id) && !Y.isDeleted(sent, id))) continue
        for (const id of present) {
          removeLetters(change, id, 1)
          removed.add(nameOf(id))
        }
      }
  return removed
}

/** Letters that were taken away here, and stood nowhere then: the latest ones. */
const removedHere = new WeakMap<Y.Doc, { id: Y.ID; length: number }[]>()

const maxRemoved = 100

/** Belongs behind a change of one's own. */
export function rememberRemoved(change: Y.Transaction, fragment: Y.XmlFragment): void {
  const { doc, deleteSet } = change
  const notes = findNotes(change, fragment)
  if (!deleteSet.clients.size && !notes.size) return
  const lineage = lineageOf(fragment)
  const restored = lineage.read(fragment, notes)
  const isBack = ({ id, length }: { id: Y.ID; length: number }) =>
    restored.some(({ of, length: count }) => overlap(of, count, id, length))
  const removed = (removedHere.get(doc) ?? []).filter(range => !isBack(range))
  removedHere.set(doc, removed)
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([deleteSet]), item => {
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString)) return
    const { id, length } = item
    const letters = Array.from({ length }, (_, at) => Y.createID(id.client, id.clock + at))
    if (!letters.some(letter => lineage.findPresent(change, letter))) removed.push({ id, length })
  })
  removed.splice(0, removed.length - maxRemoved)
}

/**
 * Somebody has cut a line before they heard that a word in it was taken away here, and put it elsewhere since. Answers with the
 * letters that came back so. Where all texts meet nobody knows that: there they were gone already.
 */
export function findRemovedHere(change: Y.Transaction, fragment: Y.XmlFragment): Y.ID[] {
  const { doc, beforeState } = change
  const removed = removedHere.get(doc) ?? []
  const notes = findNotes(change, fragment)
  if (!removed.length || !notes.size) return []
  const lineage = lineageOf(fragment)
  const gone = Y.mergeDeleteSets([change.deleteSet])
  const wasThere = (id: Y.ID) =>
    id.clock < (beforeState.get(id.client) ?? 0) && (Y.isDeleted(gone, id) || findLive(doc, id) !== null)
  const isRemoved = (letter: Y.ID) => removed.some(({ id, length }) => overlap(id, length, letter, 1))
  return lineage.read(fragment, notes).flatMap(({ id, length }) => {
    if (id.client === doc.clientID) return []
    const letters = Array.from({ length }, (_, at) => Y.createID(id.client, id.clock + at))
    return letters.filter(letter => {
      const all = findLive(doc, letter) ? lineage.findAll(letter) : []
      return all.some(isRemoved) && !all.some(wasThere)
    })
  })
}
