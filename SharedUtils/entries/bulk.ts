/** Changes one field of many entries: sets a value, or adds, removes or replaces one. */
import { difference, isEqual, union } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '../dates/days'
import { dayLength, getZone, readMoment } from '../dates/zones'
import type { FieldTypeName } from '../elements/element-categories'
import { isEntryValueReadOnlyForElement } from '../elements/elements'
import { TavrikError } from '../errors/errors'
import { asParagraph, toMarkup, unescapeHtml } from '../text/escape'
import { addNumbers, fitNumberToField } from '../text/numbers'
import { withoutMarkup } from '../text/without-markup'
import { type BulkTypeName, bulkKeys } from './bulk-keys'
import type { EntryData, EntryStep } from './data'
import { findEntry, readRules, toValue, typeNameOf } from './rules'
import { moveByDays } from './schedule'
import { hasValues } from './subentry-paths'
import { changeValues, keepWorkOfOthers } from './update'

/** What becomes of a held value. `given` is to be set, added or removed, or with "replace" looked for. */
interface Ways<T> {
  set?(held: T, given: T): T
  add?(held: T, given: T): T
  remove?(held: T, given: T): T
  replace?(held: T, given: T, replaceWith: T): T
}
/**
 * `read` doesn't complain: a number it can't make out becomes null, and a flag is false unless it
 * is exactly true. So `isReadable` has to be asked before a given value is used.
 */
interface Bulk<T> {
  /** Reads what entries hold, and what dialogs hand over. */
  read(value: unknown, data: EntryData): T
  /** What can't be read would empty or spoil the field of every entry. */
  isReadable(value: unknown, data: EntryData): boolean
  /**
   * A way that is left out is an action that this type of field refuses: compileChange throws for
   * it.
   */
  ways: Ways<T>
}

/** Replaces a value as a whole. */
const replaceSame = <T>(held: T, given: T, replaceWith: T): T => (isEqual(held, given) ? replaceWith : held)

const isText = (value: unknown) => value == null || typeof value === 'string' || typeof value === 'number'
const asText = (value: unknown) => String(value ?? '')
const texts: Ways<string> = {
  set: (_held, text) => text,
  // An empty side adds no space: "" and "new" give "new".
  add: (held, text) => [held, text].filter(Boolean).join(' '),
  // Only the ends are trimmed. "a b c" without "b" keeps both inner spaces.
  remove: (held, text) => (text ? held.replaceAll(text, '').trim() : held),
  // Looking for nothing finds empty fields.
  replace: (held, text, replaceWith) => (text ? held.split(text).join(replaceWith) : held || replaceWith),
}

/** The tags stay as they are. */
const changeWords = (html: string, change: (words: string) => string): string =>
  html.replace(/(^|>)([^<>]+)/g, (whole, end: string, held: string) => {
    // The search runs over unescaped words, so that a typed "&" finds an escaped one. Each stretch
    // between two tags is searched alone: a word that a tag splits is not found.
    const words = unescapeHtml(held.replaceAll('&nbsp;', '\u00a0'))
    const changed = change(words)
    // An untouched stretch goes back exactly as it stood. Escaping it anew could alter its
    // spelling, and the entry would count as changed.
    return changed === words ? whole : end + toMarkup(changed)
  })
/** Of texts with markup. */
const markups: Ways<string> = {
  add: (held, text) => held + asParagraph(text),
  remove: (held, text) => (text ? changeWords(held, words => words.replaceAll(text, '')) : held),
  replace(held, text, replaceWith) {
    if (text) return changeWords(held, words => words.split(text).join(replaceWith))
    // Markup without any words, such as an empty paragraph, counts as an empty field here.
    return withoutMarkup(held) ? held : asParagraph(replaceWith)
  },
}

/**
 * Appended without the space that texts put between, which would end up inside the link.
 */
const links: Ways<string> = { ...texts, add: (held, text) => held + text }

const isNumber = (value: unknown) => value == null || value === '' || !Number.isNaN(Number(value))
/**
 * Empty has to be caught first: Number('') and Number(null) are 0, and an empty field would turn
 * into a zero.
 */
const asNumber = (value: unknown) => (value == null || value === '' || !isNumber(value) ? null : Number(value))
const numbers: Ways<number | null> = {
  set: (_held, number) => number,
  // An empty field counts as 0 here, so adding 5 gives 5. Adding nothing leaves it empty.
  add: (held, number) => (number === null ? held : addNumbers([held ?? 0, number])),
  // Unlike with adding, an empty field stays empty: taking 5 from it does not give -5.
  remove: (held, number) => (held === null ? null : addNumbers([held, -(number ?? 0)])),
  replace: replaceSame,
}

const asList = (value: unknown) => [value ?? []].flat()
/** Ids, of which each is a number or a text. */
const isList = (value: unknown) => asList(value).every(id => id != null && isText(id))
const lists: Ways<unknown[]> = {
  set: (_held, given) => given,
  add: union,
  remove: difference,
  replace(held, given, replaceWith) {
    // One of the given ids is enough. With none given, only empty lists are found.
    const isFound = given.length ? given.some(id => held.includes(id)) : held.length === 0
    // All the given ids go, and the new ones come last without doubles: [1, 2, 3] with [1, 9]
    // replaced by [3, 4] becomes [2, 3, 4].
    return isFound ? union(difference(held, given), replaceWith) : held
  },
}

const isBoolean = (value: unknown) => value == null || typeof value === 'boolean'
const asBoolean = (value: unknown) => value === true

/** The day that the person chose. */
function asDay(value: unknown, { user }: EntryData): string | null {
  const moment = value ? readMoment(value as string, getZone(user?.timezone)) : null
  // Null stands for no value as well as for an unreadable one; `isReadable` of Date tells them
  // apart.
  return moment === null ? null : toISODateString({ date: moment, timezone: user?.timezone })
}

const days: Ways<string | null> = { set: (_held, day) => day, replace: replaceSame }
const flags: Ways<boolean> = { set: (_held, flag) => flag, replace: replaceSame }

/**
 * Needs a key for each type that has a value in bulkKeys, so a type that gains one there doesn't
 * compile until it is described here.
 */
const bulkByType: { readonly [Name in BulkTypeName]: Bulk<unknown> } = {
  Textfield: { read: asText, isReadable: isText, ways: texts },
  Link: { read: asText, isReadable: isText, ways: links },
  Number: { read: asNumber, isReadable: isNumber, ways: numbers },
  Categories: { read: asList, isReadable: isList, ways: lists },
  Persons: { read: asList, isReadable: isList, ways: lists },
  References: { read: asList, isReadable: isList, ways: lists },
  Checkbox: { read: asBoolean, isReadable: isBoolean, ways: flags },
  Date: { read: asDay, isReadable: (value, data) => !value || asDay(value, data) !== null, ways: days },
  Subentries: { read: asBoolean, isReadable: isBoolean, ways: { set: flags.set } },
}

export interface BulkChange extends Based {
  listId: number
  listEntryUuids: readonly string[]
  listElementId: number
  bulkAction: string
  value?: unknown
  replaceWith?: unknown
}

/** Answers with the entries that are other than before. */
export function changeValuesOfEntries(
  step: EntryStep,
  { listId, listEntryUuids, listElementId, ...change }: BulkChange,
): ListEntry[] {
  const base = baseOf(change)
  const rules = readRules(step, listId, base)
  const element = rules.elements.find(({ id }) => id === listElementId)
  if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  // Compiled before the first entry is touched: a wrong action or value throws while all entries
  // are still as they were.
  const makeValues = compileChange(step, element, change)
  // What the field held, by the uuid of the entry; nothing where one is not named.
  const known =
    base.values && change.bulkAction === 'set' ? new Map<string, unknown>(Object.entries(base.values)) : undefined
  const keepOthers = (entry: ListEntry, values: EntryValues) => {
    const began = toValue(keyOfBulk(element), (known?.get(entry.uuid) ?? null) as null)
    // Only "set" with known earlier values needs this. The other actions start from what the entry
    // holds now.
    return known ? keepWorkOfOthers(rules, entry, values, { ...base, values: began }) : values
  }
  // Each entry is looked up at its own turn, so it starts from what the turns before have left in
  // it. Unknown uuids are skipped.
  return listEntryUuids.flatMap(uuid => {
    const entry = findEntry(step, listId, uuid)
    const values = entry && makeValues(entry)
    if (values) changeValues(step, rules, entry, keepOthers(entry, values))
    // Looked up again, because `entry` is the state from before the change.
    return (values && findEntry(step, listId, uuid)) ?? []
  })
}

/** The value of this field that such a change writes. */
export const keyOfBulk = (element: ListElement): keyof EntryValues =>
  `${element.uuid}_${bulkKeys[typeNameOf(element)] ?? 'text'}`

/** Works out an entry's new values; undefined where it keeps its own. */
function compileChange(
  data: EntryData,
  element: ListElement,
  { bulkAction, value, replaceWith }: Pick<BulkChange, 'bulkAction' | 'value' | 'replaceWith'>,
) {
  const type = typeNameOf(element)
  const bulk = (bulkByType as { readonly [Name in FieldTypeName]?: Bulk<unknown> })[type]
  // Asks for own keys only, since the action is any string: "toString" would otherwise find an
  // inherited function.
  const way = bulk && Object.hasOwn(bulk.ways, bulkAction) ? bulk.ways[bulkAction as keyof Ways<unknown>] : undefined
  if (!bulk || !way || isEntryValueReadOnlyForElement(element))
    throw new TavrikError('API_VALIDATION_FAILED', `${type} fields can't be changed in bulk by "${bulkAction}"`)
  // `replaceWith` is checked for every action; where it is left out, it passes as empty.
  if (![value, replaceWith].every(given => bulk.isReadable(given, data)))
    throw new TavrikError('API_VALIDATION_FAILED', `The value for the ${type} field can't be read`)
  const key = keyOfBulk(element)
  const given = bulk.read(value, data)
  const replacing = bulk.read(replaceWith, data)
  const isSingle = element.elementData?.multiple === false
  return (entry: ListEntry): EntryValues | undefined => {
    const held = bulk.read(entry[key], data)
    const hasMarkup = type === 'Textfield' && entry[`${element.uuid}_textType`] === 'html'
    // Markups have no `set`, so that action falls back to the one for plain texts.
    const wayInMarkup = hasMarkup ? (markups[bulkAction as keyof Ways<string>] as typeof way | undefined) : undefined
    const wanted = (wayInMarkup ?? way)(held, given, replacing)
    // Fitted before the comparison below, so that a result which fits to the held number counts as
    // no change.
    const changed = type === 'Number' && typeof wanted === 'number' ? fitNumberToField(wanted, element) : wanted
    // "set" goes on even with an equal value, because an html text that is set must still become
    // plain.
    if (bulkAction !== 'set' && isEqual(held, changed)) return undefined
    if (type === 'Date' && held && changed) {
      // Nobody can say a time here: those that are there move along, and so do spans.
      const days = (Date.parse(changed as string) - Date.parse(held as string)) / dayLength
      // From 8 March to 11 March is 3 days, by which the whole value moves. The same day gives 0
      // and changes nothing.
      return days ? moveByDays(entry, element, days, getZone(data.user?.timezone)) : undefined
    }
    // A date gets here only if the field was empty or is being emptied. Without these nulls, an
    // old end or duration would outlast its day.
    const rest =
      type === 'Date'
        ? { [`${element.uuid}_hasTime`]: false, [`${element.uuid}_endDate`]: null, [`${element.uuid}_duration`]: null }
        : { ...(hasMarkup && bulkAction === 'set' && { [`${element.uuid}_textType`]: 'plain' }) }
    // A field for one keeps the last: [3] with 7 added is [3, 7], and 7 stays.
    const values = { ...rest, [key]: isSingle && Array.isArray(changed) ? changed.slice(-1) : changed } as EntryValues
    // What the entry holds already is not written, and the entry is missing from the answer.
    return hasValues(entry, values) ? undefined : values
  }
}
