/**
 * Fields that are worked out follow each change of entries in its own step, whoever made it: formula by formula, each after
 * those that it rests on, for the entries that the change concerns.
 *
 * Always true after a step: each value is what its formula gives for the entries as they are, unless the formula waits to be
 * worked out as a whole. Values that rest on themselves, from entry to entry, are empty, and so is what rests on something
 * that can't be read.
 */
import { isEqual, memoize, pick } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import type { EntryStep } from '#shared/entries/data'
import { getReferenceInList } from '#shared/entries/references'
import { readRules, typeNameOf } from '#shared/entries/rules'
import { hasValues } from '#shared/entries/subentry-paths'
import { refreshCopiesInParents } from '#shared/entries/tree'
import { computeListEntryProperties } from '#shared/entries/values'
import { evaluateFormula, type FormulaData } from '#shared/expressions/evaluate'
import type { ReadThrough } from '#shared/expressions/reads'
import { isFilterTree } from '#shared/filters/check-tree'
import type { EntryTest } from '#shared/filters/context'
import { type FilterTree, getAllFilterTerms } from '#shared/filters/filter-tree'
import { compileStoredFilter } from '#shared/filters/stored-filter'
import { decimalFormats } from '#shared/formats/numbers'
import { countEffort, spend, TooMuchEffort, withinEffort } from '#shared/utils/effort'
import { readAccount } from '../accounts/people'
import { authorOf, type Formula } from '../elements/formulas'
import { log } from '../log'
import type { Database } from '../runtime'
import { type FormulaGroup, readFormulaGroups, whyUnknown } from './formula-groups'
import { type EntryAddress, keyOf, orderValues, type SettledValue, type Value } from './formula-values'
import type { HeldList, HeldLists } from './held-lists'
import { findReadScope, seesSomeOnly, showingCopies } from './visible-list'
import { findQueue, findWaiting, letWait } from './waiting-formulas'

export type { EntryAddress }

/** `field`: only its value is another one. */
interface ChangedEntry extends EntryAddress {
  field?: string
}
export interface FieldFormulaContext {
  database: Database
  held: HeldLists
  step: Omit<EntryStep, 'entries'> & { entries(listId: number): HeldList }
}

/** Finds who refers to an entry, by a field of their own. */
function makeReferrers({ held, step }: FieldFormulaContext) {
  const successors = new Map<string, Map<string, string[]>>()
  const followDependencies = (listId: number, key: `${string}_references`) => {
    const known = successors.get(key)
    if (known) return known
    const found = new Map<string, string[]>()
    for (const { uuid, [key]: references } of step.entries(listId).values())
      for (const other of references ?? []) {
        const others = found.get(other)
        if (others) others.push(uuid)
        else found.set(other, [uuid])
      }
    successors.set(key, found)
    return found
  }
  return ({ listId, uuid }: EntryAddress, { reference }: ReadThrough): string[] => {
    const key = `${reference.uuid}_references` as const
    const type = typeNameOf(reference)
    if (type === 'Subentries') return step.entries(listId).get(uuid)?.[`${reference.uuid}_parents`]?.slice(-1) ?? []
    if (type === 'Dependencies') return followDependencies(listId, key).get(uuid) ?? []
    return held.rows
      .findReferring(uuid)
      .filter(
        other => other.listId === reference.listId && step.entries(other.listId).get(other.uuid)?.[key]?.includes(uuid),
      )
      .map(other => other.uuid)
  }
}

/** All values of these formulas that may be others, since these entries are. */
function findAffected(
  findReferrers: ReturnType<typeof makeReferrers>,
  { members }: FormulaGroup,
  changedByList: ReadonlyMap<number, readonly ChangedEntry[]>,
): Map<string, Value> {
  const affected = new Map<string, Value>()
  const add = (value: Value) => {
    spend(1)
    const key = keyOf(value)
    if (!affected.has(key)) affected.set(key, value)
  }
  function addReaders(formula: Formula, { field, ...place }: ChangedEntry): void {
    const { listId } = formula.element
    if (place.listId === listId && (field === undefined || formula.own.has(field)))
      add({ listId, uuid: place.uuid, formula })
    for (const through of formula.through)
      if (through.listId === place.listId && (field === undefined || through.fields.has(field)))
        for (const uuid of findReferrers(place, through)) add({ listId, uuid, formula })
  }
  for (const formula of members)
    for (const listId of new Set([formula.element.listId, ...formula.through.map(through => through.listId)]))
      for (const changed of changedByList.get(listId) ?? []) addReaders(formula, changed)
  // What is added meanwhile has its turn, too.
  for (const { listId, uuid, formula } of affected.values())
    for (const reader of members) addReaders(reader, { listId, uuid, field: formula.element.uuid })
  return affected
}

/** Of entries to which others refer. No other term reads them. */
const searchesTitles = (filter: FilterTree): boolean =>
  isFilterTree(filter) && getAllFilterTerms(filter).some(({ elementId }) => elementId === allElementsFilterId)

/** To look up one entry and ask whether somebody sees it. */
const stepsPerCopy = 10

/**
 * What formulas see of the data: of their own list all, of others what whoever gave the formula sees there today. Filters
 * are compiled once.
 */
function openData({ database, step }: FieldFormulaContext): (formula: Formula) => FormulaData {
  const now = Date.parse(step.now)
  const accountOf = memoize((userId: number | undefined) =>
    userId === undefined ? undefined : readAccount(database, userId),
  )
  const sightsOf = memoize((formula: Formula) => {
    const author = authorOf(database, formula)
    // What is archived goes on counting, here alone.
    return memoize((listId: number) => findReadScope(author, step.entries(listId), { evenIfArchived: true }))
  })
  const tests = new Map<FilterTree, EntryTest>()
  /** Whoever gave the formula must not learn of titles of yet other lists by searching for them. */
  function hideTitles(formula: Formula, elements: readonly ListElement[]) {
    const references = elements.filter(element => typeNameOf(element) === 'References')
    return showingCopies(references, copy => {
      spend(stepsPerCopy)
      const { listId, uuid } = copy
      const entry = step.entries(listId).get(uuid)
      return entry && sightsOf(formula)(listId)?.sees(entry) ? copy : { listId, uuid, ACCESS_DENIED: true }
    })
  }
  return formula => {
    const { element, userId } = formula
    const findSource = (listId: number) => {
      if (listId === element.listId) return { fields: step.entries(listId).elementsByUuid, isWhole: true }
      const sight = sightsOf(formula)(listId)
      return { fields: sight?.elementsByUuid, isWhole: sight !== undefined && !seesSomeOnly(sight.right) }
    }
    return {
      fields: listId => findSource(listId).fields,
      entries: listId => (findSource(listId).isWhole ? step.entries(listId) : undefined),
      matching(filter, listId) {
        const known = tests.get(filter)
        if (known) return known
        const listElementsByUuid = findSource(listId).fields ?? {}
        const author = accountOf(userId)
        // "This month" is that of whoever made the formula, wherever the server stands, and so is "me".
        const currentUser = author && { id: author.id, timezone: author.timezone, settings: author.settings }
        const matches = compileStoredFilter(filter, { listElementsByUuid, currentUser, userTagAssignments: [], now })
        const show = searchesTitles(filter) ? hideTitles(formula, Object.values(listElementsByUuid)) : undefined
        const test: EntryTest = show ? entry => matches(show(entry as ListEntry)) : matches
        tests.set(filter, test)
        return test
      },
      decimalFormat: accountOf(userId)?.settings?.decimalFormat ?? decimalFormats.DECIMAL_POINT,
      timezone: accountOf(userId)?.timezone,
    }
  }
}

/** One that fails gives nothing, as one that can't be worked out: whoever changed an entry has no part in it. */
function evaluate({ element, expression }: Formula, entry: ListEntry | undefined, data: FormulaData): EntryValues {
  try {
    return evaluateFormula(element, expression, entry, data)
  } catch (error) {
    if (error instanceof TooMuchEffort) throw error
    log('A formula', error)
    return evaluateFormula(element, expression, undefined, data)
  }
}

/** Nobody did this themselves: the entry stays the work of whoever changed it last. */
const quietly = (step: FieldFormulaContext['step']): EntryStep => ({
  ...step,
  put: entry => {
    const before = step.entries(entry.listId).get(entry.uuid)
    return step.put({ ...entry, ...(before && pick(before, ['updated_by', 'updated_by_displayname'])) })
  },
})

/** Written by formulas in that step: what rests on these entries was worked out with them. */
const writtenIn = new WeakMap<ListEntry, FieldFormulaContext['step']>()

/** Works out single values, and writes them into their entries. */
export function openWork(surroundings: FieldFormulaContext) {
  const step = quietly(surroundings.step)
  const rulesOf = memoize((listId: number) => readRules(step, listId))
  const dataFor = memoize(openData(surroundings))
  const renamed = new Map<number, Set<string>>()
  return {
    /** Says whether the value is another one now. */
    settle({ value: { listId, uuid, formula }, isCircular }: SettledValue, isUnknown: boolean): boolean {
      const entry = surroundings.step.entries(listId).get(uuid)
      if (!entry) return false
      const source = formula.isSound && !isCircular && !isUnknown ? entry : undefined
      const values = evaluate(formula, source, dataFor(formula))
      if (hasValues(entry, values)) return false
      const rules = rulesOf(listId)
      const after = step.put({ ...entry, ...computeListEntryProperties(step, rules, entry, values) })
      writtenIn.set(after, surroundings.step)
      if (!isEqual(getReferenceInList(entry, rules.taskData), getReferenceInList(after, rules.taskData)))
        renamed.set(listId, (renamed.get(listId) ?? new Set()).add(uuid))
      return true
    },
    finish(): void {
      for (const [listId, uuids] of renamed) {
        const { tree } = rulesOf(listId)
        if (tree) refreshCopiesInParents(step, tree, [...uuids])
      }
    },
  }
}

/** A fifth of a second, and more for whoever changes many entries themselves. */
const maxSteps = (changed: number) => 2_000_000 + 200 * changed
/** For each of the others where one formula has taken all: no sum waits because of a long text. */
const minStepsLeft = 100_000

/**
 * Works out what rests on these entries. Anybody can let formulas rest on entries that others change, and must not hold these
 * others up: a formula that takes too long waits, with all that rests on it, and is worked out right afterwards.
 */
export function followFormulas(
  surroundings: FieldFormulaContext,
  changed: readonly EntryAddress[],
  { isQuiet = false } = {},
): void {
  const { database, step } = surroundings
  const changedByList = new Map<number, ChangedEntry[]>()
  const note = (each: ChangedEntry) => {
    const others = changedByList.get(each.listId)
    if (others) others.push(each)
    else changedByList.set(each.listId, [each])
  }
  for (const { listId, uuid } of changed) {
    const entry = step.entries(listId).get(uuid)
    if (!entry || writtenIn.get(entry) !== step) note({ listId, uuid })
  }
  const isConcerned = ({ members }: FormulaGroup) =>
    members.some(
      ({ element, through }) =>
        changedByList.has(element.listId) || through.some(({ listId }) => changedByList.has(listId)),
    )
  const findReferrers = makeReferrers(surroundings)
  const work = openWork(surroundings)
  function follow(group: FormulaGroup): void {
    const isUnknown = whyUnknown(database, group) !== undefined
    const affected = findAffected(findReferrers, group, changedByList)
    for (const each of orderValues(group, affected, step.entries))
      if (work.settle(each, isUnknown)) {
        const { listId, uuid, formula } = each.value
        note({ listId, uuid, field: formula.element.uuid })
      }
  }

  let stepsLeft = maxSteps(changed.length)
  const tooHeavy = new Set<FormulaGroup>()
  const tryWithin = (steps: number, run: () => void): boolean => {
    try {
      withinEffort(steps, () =>
        countEffort(run, taken => {
          stepsLeft -= taken
        }),
      )
      return true
    } catch (error) {
      if (!(error instanceof TooMuchEffort)) throw error
      return false
    }
  }
  for (const group of readFormulaGroups(database, changedByList.keys())) {
    if (group.grounds.some(ground => tooHeavy.has(ground))) tooHeavy.add(group)
    else if (!isConcerned(group)) continue
    else if (findWaiting(database, group)?.isDeferred) {
      const queue = findQueue(database, group)
      const isNoted = tryWithin(minStepsLeft, () => queue?.add(findAffected(findReferrers, group, changedByList)))
      if (!isNoted) queue?.beginAnew()
    } else if (!tryWithin(Math.max(stepsLeft, minStepsLeft), () => follow(group))) tooHeavy.add(group)
  }
  work.finish()
  letWait(database, [...tooHeavy], { isDeferred: true, isQuiet })
}
