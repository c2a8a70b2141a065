/** What two people put elsewhere at the same moment stands there once, and in order. */
import * as Y from 'yjs'
import { type Copy, findNotes, type Lineage, lineageOf, writeNotes } from './copies'
import { bringAlong } from './follow-words'
import { findLive, follow, lettersIn, removeLetters } from './letters'
import { readPutElsewhere, readSpared } from './removals'
import { textsIn } from './texts'

/**
 * What a page has brought along is for the meantime: where all texts meet it was brought along, too. `copies`: of these each
 * letter that has such another one goes.
 */
function removeForNow(
  change: Y.Transaction,
  lineage: Lineage,
  copies: readonly Copy[],
  replaces: (id: Y.ID) => boolean,
) {
  let hasFound = false
  for (const { id, length } of copies)
    for (let at = 0; at < length; at++) {
      const copy = Y.createID(id.client, id.clock + at)
      const isOther = (other: Y.ID) => !Y.compareIDs(other, copy) && replaces(other)
      const text = findLive(change.doc, copy)?.parent
      if (!text || !lineage.findAll(copy).some(isOther)) continue
      if (!lineage.findAll(copy).some(other => !Y.compareIDs(other, copy) && findLive(change.doc, other))) continue
      lineage.left.add(text as Y.XmlText)
      removeLetters(change, copy, 1)
      hasFound = true
    }
  return hasFound
}
/** Elsewhere than where all texts meet. Answers whether there was any. */
export function removeReplaced(change: Y.Transaction, fragment: Y.XmlFragment): boolean {
  const lineage = lineageOf(fragment)
  if (!lineage.forNow.length || !findNotes(change, fragment).size) return false
  const isOfOther = (id: Y.ID) => id.client !== change.doc.clientID && findLive(change.doc, id) !== null
  if (!removeForNow(change, lineage, lineage.forNow, isOfOther)) return false
  // The rest of a word is still on its way: until then it goes where the first letters stand now.
  const moved: Copy[] = []
  const isForNow = ({ id }: Y.Item) => lineage.forNow.some(copy => follow(id, copy.id, copy.length, id))
  bringAlong(change, fragment, lineage, moved, isForNow)
  if (moved.length) lineage.know(writeNotes(change, fragment, moved), moved)
  lineage.keepForNow(moved)
  return true
}

/** Takes away what stands there twice. `emptied`: texts that are left without words, the last one first. */
export function removeDoubles(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
): { hasFound: boolean; emptied: Y.XmlText[] } {
  const { doc } = change
  const lineage = lineageOf(fragment)
  const lengths = new Map<Y.XmlText, number>()
  const lengthOf = (text: Y.XmlText) => {
    const countCopies = () => lettersIn(text).filter(id => lineage.findAll(id).length > 1).length
    if (!lengths.has(text)) lengths.set(text, countCopies())
    return lengths.get(text) as number
  }
  let places: Map<Y.XmlText, number> | undefined
  const placeOf = (text: Y.XmlText) => {
    places ??= new Map([...textsIn(fragment)].map((each, place) => [each, place]))
    return places.get(text) ?? 0
  }
  const copies = lineage.read(fragment, findNotes(change, fragment))
  const isSpared = readSpared(change, fragment)
  const isPutElsewhere = readPutElsewhere(change, fragment)
  const isKnown = ({ client, clock }: Y.ID) => clock < (change.beforeState.get(client) ?? 0)
  const hasFound = removeForNow(
    change,
    lineage,
    copies.filter(({ id, of }) => !isKnown(id) && isSpared(of)),
    isKnown,
  )
  const doubles: { id: Y.ID; text: Y.XmlText }[] = []
  for (const { of, length } of copies)
    for (let at = 0; at < length; at++) {
      const all = lineage.findAll(Y.createID(of.client, of.clock + at)).flatMap(id => {
        const text = findLive(doc, id)?.parent
        return text instanceof Y.XmlText ? { id, text } : []
      })
      const [original] = lineage.findAll(Y.createID(of.client, of.clock + at)) as [Y.ID]
      const former = Y.getItem(doc.store, original)
      const isBack = ({ text }: { text: Y.XmlText }) => Number(former instanceof Y.Item && former.parent === text)
      // Whoever takes a removal back wants it as it is now. What somebody puts elsewhere goes there whole, also when somebody else has
      // parted it meanwhile. Where somebody has parted the line, it stays parted. Whoever puts a point on another level means that one:
      // others only take it along with the point above. What was begun below it stays below the upper one.
      const [kept] = all.toSorted(
        (one, other) =>
          isBack(one) - isBack(other) ||
          Number(isPutElsewhere(other.id)) - Number(isPutElsewhere(one.id)) ||
          lengthOf(one.text) - lengthOf(other.text) ||
          Number(lineage.isOnOtherLevel(other.id)) - Number(lineage.isOnOtherLevel(one.id)) ||
          placeOf(one.text) - placeOf(other.text),
      )
      doubles.push(...all.filter(each => each !== kept))
    }
  for (const { id } of doubles) removeLetters(change, id, 1)
  const moved: Copy[] = []
  bringAlong(change, fragment, lineage, moved)
  if (moved.length) lineage.know(writeNotes(change, fragment, moved), moved)
  for (const { text } of doubles) lineage.left.add(text)
  // What stands in a point below its first line goes before that.
  const texts = lineage.left.size ? [...textsIn(fragment)].reverse() : []
  const emptied = texts.filter(text => !text.length && lineage.left.has(text))
  lineage.left.clear()
  return { hasFound: hasFound || doubles.length > 0 || moved.length > 0, emptied }
}

/** What the letters stand for that a step back has restored just now. `taken`: what the step had taken away. */
export function followRestored(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  taken: Y.Transaction['deleteSet'],
): Copy[] {
  const lineage = lineageOf(fragment)
  const isNew = ({ client, clock }: Y.ID) => clock >= (change.beforeState.get(client) ?? 0)
  const copies: Copy[] = []
  Y.iterateDeletedStructs(change, taken, item => {
    const redone = item instanceof Y.Item && item.content instanceof Y.ContentString ? item.redone : null
    if (redone && isNew(redone)) copies.push({ id: redone, length: item.length, of: item.id })
  })
  for (const copy of copies) lineage.add(copy)
  return copies
}

/** Where somebody else has put restored letters elsewhere since, they stay there. */
export function keepRestoredOnce(change: Y.Transaction, fragment: Y.XmlFragment, copies: readonly Copy[]): void {
  const lineage = lineageOf(fragment)
  const isLive = (id: Y.ID) => findLive(change.doc, id) !== null
  // One after the other: of two that were restored the first one stays, behind which others may have been put.
  for (const { id, length } of copies.toReversed())
    for (let clock = id.clock + length - 1; clock >= id.clock; clock--) {
      const letter = Y.createID(id.client, clock)
      const hasOther = () => lineage.findAll(letter).some(each => !Y.compareIDs(each, letter) && isLive(each))
      if (isLive(letter) && hasOther()) removeLetters(change, letter, 1)
    }
}
