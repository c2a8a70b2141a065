/** New values for an entry, and what follows from them for others. */
import { isEqual } from 'es-toolkit'
import type { EntryRecord, EntryValues, ListEntry, SeenTexts } from '#contract/entries'
import { keepBothTexts } from '../text/join-texts'
import type { EntryStep } from './data'
import { refuseCyclicDependencies } from './dependencies'
import { updateMirrorReferencesForEntry } from './mirrors'
import { getReferenceInList } from './references'
import { adoptChildren, settleRoots } from './roots'
import { findEntry, getEntry, type ListRules, readRules, type Tree, writeEntry } from './rules'
import { handleSubtasksAfterCategoryValueChanged } from './subtasks'
import { refreshCopiesInParents, settleBelow } from './tree'
import { computeListEntryProperties, pickFieldValues } from './values'

/** In characters, of all that is compared. Longer ones replace each other: a text must not grow with each save for ever. */
const longestJoined = 1_000_000

/** The ids of people. */
const keepBothPersons = (began: readonly number[], theirs: readonly number[], ours: readonly number[]): number[] => [
  ...theirs.filter(id => ours.includes(id) || !began.includes(id)),
  ...ours.filter(id => !began.includes(id) && !theirs.includes(id)),
]

/** Two people can write one text, or assign people, at the same time or without a connection. */
export function keepTextsOfOthers(
  { elements }: Pick<ListRules, 'elements'>,
  entry: ListEntry,
  { seen, ...values }: EntryValues & SeenTexts,
): EntryValues {
  /** A field for one person has no room for both: the later one stays. */
  const isForOne = (name: string) =>
    elements.some(({ uuid, elementData }) => name === `${uuid}_persons` && elementData?.multiple === false)
  const kept: Record<string, unknown> = { ...values }
  for (const [name, began] of Object.entries(seen ?? {})) {
    const written = kept[name]
    const persons = [began ?? [], (entry as unknown as Record<string, unknown>)[name] ?? [], written]
    if (name.endsWith('_persons') && persons.every(Array.isArray) && !isForOne(name))
      kept[name] = keepBothPersons(...(persons as [number[], number[], number[]]))
    const stored = (entry as unknown as Record<string, unknown>)[name] ?? ''
    if (!name.endsWith('_text') || written === undefined) continue
    const texts = [began ?? '', stored, written ?? '']
    if (texts.every(text => typeof text === 'string') && texts.join('').length <= longestJoined)
      kept[name] = keepBothTexts(...(texts as [string, string, string])) || written
  }
  return kept as EntryValues
}

export function updateEntry(
  step: EntryStep,
  { listId, uuid, values }: { listId: number; uuid: string; values: EntryValues & SeenTexts },
): ListEntry {
  const before = getEntry(step, listId, uuid)
  const rules = readRules(step, listId)
  changeValues(step, rules, before, keepTextsOfOthers(rules, before, values))
  return getEntry(step, listId, uuid)
}

/** Lists can say that subtasks are ticked one by one. */
export const areSubtasksChecked = ({ list }: ListRules) => list?.settings?.autoCheckSubentries !== false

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
function dropForTree(step: EntryStep, tree: Tree, entry: ListEntry, values: EntryValues): void {
  // Somebody may have archived a child that was meant to come here.
  const children = values[tree.references]?.filter(uuid => !findEntry(step, tree.listId, uuid)?.deprecated_at)
  if (children) values[tree.references] = children
  if (!entry[tree.parents]?.length) return
  // Below the roots these follow from the parent.
  delete values[tree.connected]
  delete values[tree.sortOrder]
}

function changeTree(step: EntryStep, rules: ListRules, tree: Tree, before: ListEntry, after: ListEntry): void {
  if (!isEqual(getReferenceInList(before, tree.taskData), getReferenceInList(after, tree.taskData)))
    refreshCopiesInParents(step, tree, [after.uuid])
  if (areSubtasksChecked(rules)) handleSubtasksAfterCategoryValueChanged(step, rules, before, after)
  if (!isEqual(before[tree.references] ?? [], after[tree.references] ?? [])) adoptChildren(step, tree, before, after)
  if (before[tree.connected] !== after[tree.connected] || before[tree.sortOrder] !== after[tree.sortOrder]) {
    settleBelow(step, tree, getEntry(step, tree.listId, after.uuid))
    settleRoots(step, tree, [after.uuid])
  }
}
