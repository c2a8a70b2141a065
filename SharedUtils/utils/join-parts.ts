import { isEqual, isPlainObject } from 'es-toolkit'
import { keepBothTexts } from '../text/join-texts'
import { mergeValue } from './merge'

type Parts = Readonly<Record<string, unknown>>

const isTextOrNone = (value: unknown) => value == null || typeof value === 'string'

/**
 * Of what several people change part by part, such as a widget or the last page of a form: only what its user has changed,
 * by how they saw it. Texts on which both have written hold the words of both. An undo leaves the parts that somebody else
 * has changed since.
 */
export function joinParts<Whole extends object>(held: object, began: object, written: Whole, isUndo = false): Whole {
  const [stored, seen, wanted] = [held, began, written] as [Parts, Parts, Parts]
  const all = Object.keys({ ...stored, ...wanted })
  // Words of two formats can't be joined.
  const isConverted = stored.textType && wanted.textType && stored.textType !== wanted.textType
  const joined = all.map(name => {
    const [theirs, began, ours] = [stored[name], seen[name], wanted[name]]
    if (isEqual(began, ours)) return [name, theirs]
    if (name === 'settings' && [theirs, began, ours].every(isPlainObject))
      return [name, joinParts(theirs as object, began as object, ours as object, isUndo)]
    const texts = [began, theirs, ours].map(text => text ?? '') as [string, string, string]
    if (name === 'text' && !isConverted && began !== undefined && [theirs, began, ours].every(isTextOrNone))
      return [name, keepBothTexts(...texts, { isUndo })]
    return [name, mergeValue([began, theirs, ours], isUndo)]
  })
  return Object.fromEntries(joined.filter(([, value]) => value !== undefined)) as Whole
}
