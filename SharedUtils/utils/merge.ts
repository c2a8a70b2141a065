/**
 * Two people have changed the same, and the later one had not seen what the other made of it: decides what stays, for the
 * value of an entry as for the name of a list. What has room for both (people, labels, words) brings its own `join`.
 */
import { isEqual, isPlainObject } from 'es-toolkit'
import { type Base, type Based, baseOf, withoutBase } from '#contract/base'
import { keepBothTexts } from '../text/join-texts'
import { noteLeftAlone } from './left-alone'

/** What a user began with, what is stored by now, and what the user made of it. */
export type Versions = readonly [began: unknown, stored: unknown, written: unknown]
export type Join = (versions: Versions, isUndo: boolean) => unknown

const isSame = (one: unknown, other: unknown) => isEqual(one ?? null, other ?? null)
/** What people know a record by. */
const nameOf = (record: object) => (record as { name?: string }).name

/** The later choice stays, unless it only takes back an earlier one. */
export function mergeValue([began, stored, written]: Versions, isUndo: boolean, join?: Join): unknown {
  if (isSame(began, stored)) return written
  if (join) return join([began, stored, written], isUndo)
  return isUndo ? stored : written
}

/** In characters, of all that is compared. Longer ones replace each other: a text must not grow with each save for ever. */
const maxJoinedLength = 1_000_000

export function joinTexts(versions: Versions, isUndo: boolean, maxLength = maxJoinedLength): unknown {
  const texts = versions.map(text => text ?? '')
  const canBeJoined = texts.every(text => typeof text === 'string') && texts.join('').length <= maxLength
  return (canBeJoined && keepBothTexts(...(texts as [string, string, string]), { isUndo })) || versions[2]
}

/** So what comes of them is never longer than a description may be. */
const maxJoinedDescriptions = 60_000
/** An undo leaves what others have written as it is. */
const joinsOf = (name: string, isUndo: boolean): Join | undefined =>
  name === 'description' && !isUndo ? versions => joinTexts(versions, isUndo, maxJoinedDescriptions) : undefined

/** The same for each value that a change writes, and for those of settings, which are written one by one. */
export function mergeValues<Values extends object>(stored: object, written: Values, base: Base): Values {
  const seen = base.values as Record<string, unknown> | undefined
  if (!seen) return written
  const held = stored as Record<string, unknown>
  const merged = Object.entries(written).map(([name, value]) => {
    if (!Object.hasOwn(seen, name)) return [name, value]
    const versions = [seen[name], held[name], value] as const
    if (name === 'settings' && versions.every(isPlainObject))
      return [name, mergeValues(held[name] as object, value, { ...base, values: seen[name] as object })]
    const isUndo = base.undoes !== undefined
    const merged = mergeValue(versions, isUndo, joinsOf(name, isUndo))
    if (isUndo && value !== undefined && !isSame(merged, value)) noteLeftAlone(nameOf(stored))
    return [name, merged]
  })
  return Object.fromEntries(merged)
}

/** What a change makes of a record. */
export const mergeChange = <Change extends Based>(stored: object | undefined, change: Change) =>
  mergeValues(stored ?? {}, withoutBase(change), baseOf(change))

/** The change that puts back what stood there before this one. */
export const takingBack = <Values extends object>(change: object, before: Values): Values & Pick<Based, 'base'> => ({
  ...before,
  base: { values: withoutBase(change), undoes: 'step' },
})

/** Whether an undo finds any of these values changed since: what is moved as a whole stays where somebody else put it. */
export const isLeftToOthers = (stored: object, change: Based): boolean => {
  const { values, undoes } = baseOf<Record<string, unknown>>(change)
  const held = stored as Record<string, unknown>
  const left = undoes ? Object.keys(values ?? {}).filter(name => !isSame(values?.[name], held[name])) : []
  const wanted = change as typeof held
  if (left.some(name => !isSame(wanted[name], held[name]))) noteLeftAlone(nameOf(stored))
  return left.length > 0
}
