/** New values for an entry, and what follows from them for others. */
import { isEqual, isPlainObject, pick } from 'es-toolkit'
import { type Base, baseOf, withoutBase } from '#contract/base'
import type { EntryChange, EntryRecord, EntryValues, ListEntry } from '#contract/entries'
import { asParagraph } from '../text/escape'
import { hasChange } from '../text/join-texts'
import { isMarkup, withoutMarkup } from '../text/without-markup'
import { noteLeftAlone } from '../utils/left-alone'
import { type Join, joinTexts, mergeValue, type Versions } from '../utils/merge'
import type { EntryStep } from './data'
import { refuseCyclicDependencies } from './dependencies'
import { updateMirrorReferencesForEntry } from './mirrors'
import { hasSameCopy } from './references'
import { adoptChildren, settleRoots } from './roots'
import { findEntry, getEntry, type ListRules, readRules, type SubentryTree, writeEntry } from './rules'
import { handleSubtasksAfterCategoryValueChanged } from './subtasks'
import { refreshCopiesInParents, settleBelow } from './tree'
import { computeListEntryProperties, pickFieldValues } from './values'

/** A line that was typed where a colleague has written with markup meanwhile becomes a paragraph of that. */
function joinWithMarkup([began, stored, written]: Versions, isUndo: boolean): unknown {
  if (isUndo) return stored
  const [before, typed] = [began, written].map(text => asParagraph(String(text ?? '')))
  return joinTexts([before, stored, typed], false)
}

/** Of people, entries or files. Whoever puts them in another order decides on it. */
function joinIds(versions: Versions): unknown {
  const lists = versions.map(ids => ids ?? [])
  if (!lists.every(Array.isArray)) return versions[2]
  const [began, stored, written] = lists as [unknown[], unknown[], unknown[]]
  const wasThere = new Set(began)
  const isThere = new Set(stored)
  const isWritten = new Set(written)
  const isKept = (id: unknown) =>
    isWritten.has(id) ? isThere.has(id) || !wasThere.has(id) : isThere.has(id) && !wasThere.has(id)
  const isInOrder = isEqual(
    began.filter(id => isWritten.has(id)),
    written.filter(id => wasThere.has(id)),
  )
  const all = isInOrder ? [...stored, ...written] : [...written, ...stored]
  return [...new Set(all)].filter(isKept)
}

/** Whoever puts one in the place of another chooses, as a priority. */
const isChoice = (versions: readonly unknown[]) => versions.every(ids => Array.isArray(ids) && ids.length === 1)
/** The later choice stays. */
const joinCategories = (versions: Versions): unknown => (isChoice(versions) ? versions[2] : joinIds(versions))

/** Of dependencies, by the entry that is waited for. */
function joinTags([began, stored, written]: Versions): unknown {
  if (!isPlainObject(stored) || !isPlainObject(written)) return written
  const before = (began ?? {}) as Record<string, unknown>
  const changed = Object.entries(written).filter(([uuid, tag]) => !isEqual(tag, before[uuid]))
  const left = Object.entries(stored).filter(([uuid]) => Object.hasOwn(written, uuid) || !Object.hasOwn(before, uuid))
  return Object.fromEntries([...left, ...changed])
}

/** By the last part of a value's name. */
const joins: Readonly<Record<string, Join>> = {
  text: joinTexts,
  persons: joinIds,
  references: joinIds,
  files: joinIds,
  tags: joinTags,
}

type Elements = Pick<ListRules, 'elements'>['elements']
const findJoin = (elements: Elements, name: string, isUndo: boolean, versions: readonly unknown[] = []) => {
  const kind = name.slice(name.lastIndexOf('_') + 1)
  if (isForOne(elements, name)) return undefined
  // Of several labels an undo takes back its own. One that takes the place of another is left alone as a whole.
  if (kind === 'categories' && isUndo) return isChoice(versions) ? undefined : joinIds
  if (kind === 'categories') return joinCategories
  return Object.hasOwn(joins, kind) ? joins[kind] : undefined
}
/** Such a field has no room for both: the later one stays. */
const isForOne = (elements: Elements, name: string): boolean =>
  elements.some(({ uuid, elementData }) => elementData?.multiple === false && name.startsWith(`${uuid}_`))
/** All values of the same field. */
const partsOf = (name: string, values: object) =>
  Object.keys(values).filter(other => other.startsWith(name.slice(0, name.indexOf('_') + 1)))

/** Whether the work of several people has room in such a value, also when some of it is taken back. */
export const canKeepOthers = (elements: Elements, name: string, isUndo = true, versions?: Versions): boolean =>
  findJoin(elements, name, isUndo, versions) !== undefined

const decided = ['date', 'endDate', 'hasTime', 'duration', 'categories', 'number', 'checked', 'link', 'connected']
/**
 * Whether somebody decides on such a value as a whole: an undo leaves it alone where a colleague has done so since. Of
 * labels that is known once their versions are.
 */
export const isDecided = (elements: Elements, name: string, versions?: Versions): boolean =>
  isForOne(elements, name) ||
  (decided.includes(name.slice(name.lastIndexOf('_') + 1)) && !canKeepOthers(elements, name, true, versions))

/** Whether the later of two such values takes the place of a colleague's, which its writer may not have seen. */
export const canReplaceOthers = (elements: Elements, name: string): boolean =>
  isDecided(elements, name) && !name.endsWith('_connected') && !canKeepOthers(elements, name, false)

const isNone = (value: unknown) => value == null || value === '' || value === false || isEqual(value, [])
const isSame = (one: unknown, other: unknown) => isEqual(one, other) || (isNone(one) && isNone(other))
/** A text was joined with it, unless a colleague had changed the same words. These can stand whole among changed tags. */
function isLeftAlone([began, stored, wanted]: Versions, made: unknown, join: Join | undefined): boolean {
  if (isSame(stored, wanted)) return false
  if (join !== joinTexts) return !join
  const texts = [began, wanted, made].map(text => String(text ?? '')) as [string, string, string]
  const words = texts.map(text => (isMarkup(text) ? withoutMarkup(text) : text)) as typeof texts
  return !hasChange(...texts) || (words[0] !== words[1] && !hasChange(...words))
}

/** Two people can write one text, assign people or link entries at the same time or without a connection. */
export function keepWorkOfOthers(
  { elements }: Pick<ListRules, 'elements'>,
  entry: ListEntry,
  values: EntryValues,
  { values: seen, undoes }: Base<EntryValues>,
): EntryValues {
  const isUndo = undoes !== undefined
  const kept: Record<string, unknown> = { ...values }
  for (const [name, began] of Object.entries(seen ?? {})) {
    const stored = (entry as unknown as Record<string, unknown>)[name]
    if (kept[name] === undefined || isEqual(began ?? null, stored ?? null)) continue
    const versions = [began, stored, kept[name]] as const
    const join = findJoin(elements, name, isUndo, versions)
    const type = join === joinTexts ? `${name}Type` : ''
    if (type in kept && kept[type] !== 'html' && stored && (entry as unknown as typeof kept)[type] === 'html') {
      kept[name] = joinWithMarkup(versions, isUndo)
      delete kept[type]
    } else if (join || !isUndo) kept[name] = mergeValue(versions, isUndo, join)
    // Of a date all parts stay, or its end could come before its start.
    else for (const part of partsOf(name, kept)) delete kept[part]
    const made = name in kept ? kept[name] : stored
    if (isUndo && isLeftAlone(versions, made, join)) noteLeftAlone(pick(entry, ['listId', 'uuid']))
  }
  return kept as EntryValues
}

/** What stood in a text that could not be joined with what somebody wrote there, who had not seen it. */
export function findReplacedText(
  written: EntryValues,
  seen: EntryValues,
  before: ListEntry,
  after: ListEntry,
): string | undefined {
  for (const name of Object.keys(seen) as (keyof EntryValues)[]) {
    if (!name.endsWith('_text') || written[name] !== after[name]) continue
    const read = (values: EntryValues | ListEntry) => String(values[name] ?? '')
    const stored = read(before)
    if (stored !== read(seen) && stored.split(/\s+/).some(word => !read(after).includes(word)))
      return isMarkup(stored) ? withoutMarkup(stored) : stored
  }
  return undefined
}

interface EntryUpdate {
  listId: number
  uuid: string
  values: EntryChange
}
export function updateEntry(step: EntryStep, { listId, uuid, values }: EntryUpdate): ListEntry {
  const before = getEntry(step, listId, uuid)
  const base = baseOf<EntryValues>(values)
  const rules = readRules(step, listId, base)
  changeValues(step, rules, before, keepWorkOfOthers(rules, before, withoutBase(values), base))
  return getEntry(step, listId, uuid)
}

/** Lists can say that subtasks are ticked one by one. */
export const areSubtasksChecked = ({ list, isUndoOfStep }: ListRules) =>
  !isUndoOfStep && list?.settings?.autoCheckSubentries !== false

/** `own`: what the entry itself has besides the values of fields. */
export function changeValues(
  step: EntryStep,
  rules: ListRules,
  before: ListEntry,
  given: EntryValues,
  own: Partial<EntryRecord> = {},
): void {
  const { tree, elements, dependencies } = rules
  const values = pickFieldValues(elements, given)
  if (tree) dropForTree(step, tree, before, values)
  const after: ListEntry = { ...before, ...computeListEntryProperties(step, rules, before, values), ...own }
  if (dependencies && values[`${dependencies.uuid}_references`]) refuseCyclicDependencies(step, rules, after)
  const written = writeEntry(step, after)
  updateMirrorReferencesForEntry(step, rules, before, written)
  if (tree) changeTree(step, rules, tree, before, written)
}

/** Leaves out what can't hold. */
function dropForTree(step: EntryStep, tree: SubentryTree, entry: ListEntry, values: EntryValues): void {
  // Somebody may have archived a child that was meant to come here.
  const children = values[tree.references]?.filter(uuid => !findEntry(step, tree.listId, uuid)?.deprecated_at)
  if (children) values[tree.references] = children
  if (!entry[tree.parents]?.length) return
  // Below the roots these follow from the parent.
  delete values[tree.connected]
  delete values[tree.sortOrder]
}

function changeTree(step: EntryStep, rules: ListRules, tree: SubentryTree, before: ListEntry, after: ListEntry): void {
  if (!hasSameCopy(before, after, tree.taskData)) refreshCopiesInParents(step, tree, [after.uuid])
  if (areSubtasksChecked(rules)) handleSubtasksAfterCategoryValueChanged(step, rules, before, after)
  if (!isEqual(before[tree.references] ?? [], after[tree.references] ?? [])) adoptChildren(step, tree, before, after)
  if (before[tree.connected] !== after[tree.connected] || before[tree.sortOrder] !== after[tree.sortOrder]) {
    settleBelow(step, tree, getEntry(step, tree.listId, after.uuid))
    settleRoots(step, tree, [after.uuid])
  }
}
