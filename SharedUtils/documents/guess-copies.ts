/**
 * Pages with former code, and the library itself, write words anew without saying so. What these say tells which ones they
 * stand for.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { addCopy, type Copy, lineageOf, writeNotes } from './copies'
import { findLive } from './letters'
import { notePutBack } from './removals'
import { itemsOf } from './texts'

/** Letters in a row, with the place of each in what its writer has written. */
interface Run {
  words: string
  ids: Y.ID[]
}

/** The letters of these texts that match, as they stand together. */
function readRuns(texts: Iterable<Y.XmlText>, matches: (item: Y.Item) => boolean): Run[] {
  const runs: Run[] = []
  for (const text of texts) {
    let run: Run | null = null
    for (const item of itemsOf(text)) {
      if (!(item.content instanceof Y.ContentString)) continue
      const { content, id } = item
      if (matches(item)) {
        if (!run) {
          run = { words: '', ids: [] }
          runs.push(run)
        }
        run.words += content.str
        for (let at = 0; at < item.length; at++) run.ids.push(Y.createID(id.client, id.clock + at))
      } else if (!item.deleted) run = null
    }
  }
  return runs
}

const part = ({ words, ids }: Run, start: number, end = words.length): Run => ({
  words: words.slice(start, end),
  ids: ids.slice(start, end),
})

/** Fewer letters are the same in many a text. */
const minLetters = 3

function findPart(
  made: Run,
  gone: readonly Run[],
): { index: number; start: number; at: number; length: number } | null {
  const same = gone.findIndex(({ words }) => words === made.words)
  if (same >= 0) return { index: same, start: 0, at: 0, length: made.words.length }
  let best = { index: -1, start: 0, at: 0, length: minLetters - 1 }
  for (const [index, { words }] of gone.entries()) {
    spend(1)
    const [shorter, longer] = words.length < made.words.length ? [words, made.words] : [made.words, words]
    const place = shorter.length > best.length ? longer.indexOf(shorter) : -1
    if (place >= 0) {
      const isWhole = shorter === made.words
      best = { index, start: isWhole ? 0 : place, at: isWhole ? place : 0, length: shorter.length }
      continue
    }
    let common = 0
    while (common < shorter.length && words[common] === made.words[common]) common++
    if (common > best.length) best = { index, start: 0, at: 0, length: common }
    common = 0
    while (common < shorter.length && words.at(-1 - common) === made.words.at(-1 - common)) common++
    if (common > best.length)
      best = { index, start: made.words.length - common, at: words.length - common, length: common }
  }
  return best.index < 0 ? null : best
}

/** Which of the letters that are gone stand in those that were written. */
function match(made: Run, gone: Run[], found: (copy: Run, original: Run) => void): void {
  if (!made.words) return
  const best = findPart(made, gone)
  if (!best) return
  const { index, start, at, length } = best
  const [original] = gone.splice(index, 1) as [Run]
  found(part(made, start, start + length), part(original, at, at + length))
  const rest = [part(original, 0, at), part(original, at + length)].filter(({ words }) => words)
  gone.splice(index, 0, ...rest)
  match(part(made, 0, start), gone, found)
  match(part(made, start + length), gone, found)
}

/** Letters that were taken from where somebody else had taken them before: they stand elsewhere. */
function readElsewhere(change: Y.Transaction, fragment: Y.XmlFragment, { clients }: Y.Transaction['deleteSet']): Run[] {
  const lineage = lineageOf(fragment)
  lineage.read(fragment, new Set())
  const runs: Run[] = []
  for (const [client, ranges] of clients)
    for (const { clock, len } of ranges) {
      const run: Run = { words: '', ids: [] }
      const end = Math.min(clock + len, Y.getState(change.doc.store, client))
      for (let at = clock; at < end; at++) {
        const id = Y.createID(client, at)
        const present = lineage.findPresent(change, id)
        const item = present && findLive(change.doc, present)
        if (!(item && item.content instanceof Y.ContentString)) continue
        run.words += item.content.str[present.clock - item.id.clock]
        run.ids.push(id)
      }
      if (run.words) runs.push(run)
    }
  return runs
}

/**
 * Notes of the words that were written within this change what they stand for. Belongs to its end. `sent`: what its sender has
 * taken away, where nobody has said that.
 */
export function noteCopies(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  { sent, since: ownSince = 0 }: { sent?: Y.Transaction['deleteSet'] | null; since?: number } = {},
): boolean {
  const { doc, deleteSet } = change
  const isOfAll = Boolean(sent)
  const beforeState = new Map(change.beforeState)
  beforeState.set(doc.clientID, Math.max(beforeState.get(doc.clientID) ?? 0, ownSince))
  if (!deleteSet.clients.size && !sent?.clients.size) return false
  const lineage = lineageOf(fragment)
  const isMade = ({ id, deleted }: Y.Item) =>
    !deleted &&
    (isOfAll || id.client === doc.clientID) &&
    id.clock >= (beforeState.get(id.client) ?? 0) &&
    !lineage.isCopy(id)
  const madeIn = new Set<Y.XmlText>()
  for (const [client, structs] of doc.store.clients) {
    const since = beforeState.get(client) ?? 0
    if ((!isOfAll && client !== doc.clientID) || since === Y.getState(doc.store, client)) continue
    for (let index = Y.findIndexSS(structs, since); index < structs.length; index++) {
      const item = structs[index]
      if (item instanceof Y.Item && isMade(item) && item.parent instanceof Y.XmlText) madeIn.add(item.parent)
    }
  }
  if (!madeIn.size) return false
  const deleted = Y.mergeDeleteSets([deleteSet])
  const goneFrom = new Set<Y.XmlText>()
  Y.iterateDeletedStructs(change, deleted, item => {
    if (item instanceof Y.Item && item.content instanceof Y.ContentString && item.parent instanceof Y.XmlText)
      goneFrom.add(item.parent)
  })
  const gone = readRuns(goneFrom, item => Y.isDeleted(deleted, item.id))
  if (sent) gone.push(...readElsewhere(change, fragment, sent))
  const copies: Copy[] = []
  for (const made of readRuns(madeIn, isMade))
    match(made, gone, (copy, original) => {
      for (const [index, id] of copy.ids.entries()) addCopy(copies, id, original.ids[index] as Y.ID)
    })
  // Whether somebody has put them elsewhere on purpose can't be told.
  if (copies.length) writeNotes(change, fragment, sent ? copies : [...copies, ...notePutBack(copies)])
  return copies.length > 0
}
