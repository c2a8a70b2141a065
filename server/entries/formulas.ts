/**
 * Fields that are worked out follow each change of entries in its own step, whoever made it: first it is found which
 * values may be others now, then each of them is worked out once, after those that it rests on.
 *
 * Always true after a step: each value is what its formula gives for the entries as they are. Values that rest on
 * themselves, from entry to entry, are empty.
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
import { spend, TooMuchEffort } from '#shared/utils/effort'
import { readAccount } from '../accounts/people'
import { type Formula, readFormulas } from '../elements/formulas'
import { log } from '../log'
import type { Database } from '../runtime'
import { type Effort, withinBounds } from './formula-effort'
import type { HeldList, HeldLists } from './held-lists'
import { findSight, seesSomeOnly, showingCopies } from './visible-list'

export interface EntryAddress {
  listId: number
  uuid: string
}
interface Value extends EntryAddress {
  formula: Formula
}

interface FieldFormulaContext {
  database: Database
  held: HeldLists
  step: Omit<EntryStep, 'entries'> & { entries(listId: number): HeldList }
}

const keyOf = ({ listId, uuid, formula }: Value) => `${listId} ${uuid} ${formula.element.uuid}`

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

/** All values that may be others, since these entries are. */
function findAffected(
  surroundings: FieldFormulaContext,
  changed: readonly EntryAddress[],
  effort: Effort,
): Map<string, Value> {
  const { ofList, readingList } = readFormulas(surroundings.database)
  const findReferrers = makeReferrers(surroundings)
  const affected = new Map<string, Value>()
  const add = (value: Value) => {
    if (effort.isResting(value.formula)) return
    effort.spend(value.formula, 1)
    const key = keyOf(value)
    if (!affected.has(key)) affected.set(key, value)
  }
  const addReaders = (place: EntryAddress, isRead: (reads: ReadonlySet<string>) => boolean) => {
    for (const formula of readingList.get(place.listId) ?? []) {
      const { listId } = formula.element
      if (effort.isResting(formula)) continue
      for (const through of formula.through)
        if (through.listId === place.listId && isRead(through.fields))
          for (const uuid of findReferrers(place, through)) add({ listId, uuid, formula })
    }
  }
  for (const { listId, uuid } of changed) {
    for (const formula of ofList.get(listId) ?? []) add({ listId, uuid, formula })
    addReaders({ listId, uuid }, () => true)
  }
  // What is added meanwhile has its turn, too.
  for (const {
    listId,
    uuid,
    formula: { element },
  } of affected.values()) {
    for (const formula of ofList.get(listId) ?? []) if (formula.own.has(element.uuid)) add({ listId, uuid, formula })
    addReaders({ listId, uuid }, fields => fields.has(element.uuid))
  }
  return affected
}

/** Those of the affected values on which one rests. */
function* findGrounds(
  { database, step }: FieldFormulaContext,
  affected: ReadonlyMap<string, Value>,
  value: Value,
  effort: Effort,
) {
  const { ofList } = readFormulas(database)
  const { listId, uuid, formula } = value
  const find = (place: EntryAddress, fields: ReadonlySet<string>) => {
    effort.spend(formula, 1)
    return (ofList.get(place.listId) ?? []).flatMap(other =>
      fields.has(other.element.uuid) ? (affected.get(keyOf({ ...place, formula: other })) ?? []) : [],
    )
  }
  yield* find({ listId, uuid }, formula.own)
  for (const { reference, listId: otherId, fields } of formula.through)
    for (const other of step.entries(listId).get(uuid)?.[`${reference.uuid}_references`] ?? [])
      yield* find({ listId: otherId, uuid: other }, fields)
}

/** Each behind those on which it rests; together those that rest on each other. That is Tarjan's algorithm, unrolled. */
function* inOrder(values: Iterable<Value>, groundsOf: (value: Value) => Generator<Value>) {
  const numbers = new Map<Value, number>()
  const open: Value[] = []
  const isOpen = new Set<Value>()
  const enter = (value: Value) => {
    numbers.set(value, numbers.size)
    isOpen.add(value)
    const number = numbers.size - 1
    return { value, number, lowest: number, place: open.push(value) - 1, grounds: groundsOf(value), isCircular: false }
  }
  for (const first of values) {
    const path = numbers.has(first) ? [] : [enter(first)]
    for (let last = path.at(-1); last; last = path.at(-1)) {
      const { value: ground, done } = last.grounds.next()
      if (!done) {
        if (ground === last.value) last.isCircular = true
        if (!numbers.has(ground)) path.push(enter(ground))
        else if (isOpen.has(ground)) last.lowest = Math.min(last.lowest, numbers.get(ground) as number)
        continue
      }
      path.pop()
      const above = path.at(-1)
      if (above) above.lowest = Math.min(above.lowest, last.lowest)
      if (last.lowest < last.number) continue
      const members = open.splice(last.place)
      for (const member of members) isOpen.delete(member)
      yield { members, isCircular: last.isCircular || members.length > 1 }
    }
  }
}

/** Of entries to which others refer. No other term reads them. */
const searchesTitles = (filter: FilterTree): boolean =>
  isFilterTree(filter) && getAllFilterTerms(filter).some(({ elementId }) => elementId === allElementsFilterId)

/** To look up one entry and ask whether somebody sees it. */
const stepsPerCopy = 10

/**
 * What formulas see of the data: of their own list all, of others what whoever gave the formula sees there today. Filters
 * are compiled once, and nobody is "me" in them.
 */
function openData({ database, step }: FieldFormulaContext): (formula: Formula) => FormulaData {
  const now = Date.parse(step.now)
  const accountOf = memoize((userId: number | undefined) =>
    userId === undefined ? undefined : readAccount(database, userId),
  )
  const sightOf = memoize((key: string) => {
    const [userId, listId] = key.split(' ').map(Number) as [number, number]
    const user = accountOf(userId)
    return user && findSight({ database, caller: { user } }, step.entries(listId))
  })
  const tests = new Map<FilterTree, EntryTest>()
  /** Whoever gave the formula must not learn of titles of yet other lists by searching for them. */
  function hideTitles(userId: number | undefined, elements: readonly ListElement[]) {
    const references = elements.filter(element => typeNameOf(element) === 'References')
    return showingCopies(references, copy => {
      spend(stepsPerCopy)
      const { listId, uuid } = copy
      const entry = step.entries(listId).get(uuid)
      return entry && sightOf(`${userId ?? 0} ${listId}`)?.sees(entry) ? copy : { listId, uuid, ACCESS_DENIED: true }
    })
  }
  return ({ element, userId }) => {
    const findSource = (listId: number) => {
      if (listId === element.listId) return { fields: step.entries(listId).elementsByUuid, isWhole: true }
      const sight = sightOf(`${userId ?? 0} ${listId}`)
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
        // "This month" is that of whoever made the formula, wherever the server stands.
        const currentUser = author && { id: 0, timezone: author.timezone, settings: author.settings }
        const matches = compileStoredFilter(filter, { listElementsByUuid, currentUser, userTagAssignments: [], now })
        const show = searchesTitles(filter) ? hideTitles(userId, Object.values(listElementsByUuid)) : undefined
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

/** Works out what rests on these entries. */
export function followFormulas(surroundings: FieldFormulaContext, changed: readonly EntryAddress[]): void {
  const { ofList, readingList } = readFormulas(surroundings.database)
  const concerned = changed.filter(({ listId }) => ofList.has(listId) || readingList.has(listId))
  if (!concerned.length) return
  const own = new Set(concerned.map(({ listId }) => listId))
  withinBounds(concerned.length, own, effort => workOut(surroundings, concerned, effort))
}

function workOut(surroundings: FieldFormulaContext, changed: readonly EntryAddress[], effort: Effort): void {
  const step = quietly(surroundings.step)
  const rulesOf = memoize((listId: number) => readRules(step, listId))
  const dataFor = memoize(openData(surroundings))
  const renamed = new Map<number, Set<string>>()
  const affected = findAffected(surroundings, changed, effort)
  for (const { members, isCircular } of inOrder(affected.values(), value =>
    findGrounds(surroundings, affected, value, effort),
  )) {
    for (const { listId, uuid, formula } of members) {
      const entry = surroundings.step.entries(listId).get(uuid)
      if (!entry) continue
      const source = formula.isSound && !isCircular ? entry : undefined
      const values = effort.of(formula, () => evaluate(formula, source, dataFor(formula)))
      if (hasValues(entry, values)) continue
      const rules = rulesOf(listId)
      const after = step.put({ ...entry, ...computeListEntryProperties(step, rules, entry, values) })
      if (!isEqual(getReferenceInList(entry, rules.taskData), getReferenceInList(after, rules.taskData)))
        renamed.set(listId, (renamed.get(listId) ?? new Set()).add(uuid))
    }
  }
  for (const [listId, uuids] of renamed) {
    const { tree } = rulesOf(listId)
    if (tree) refreshCopiesInParents(step, tree, [...uuids])
  }
}
