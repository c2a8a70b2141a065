/**
 * Formulas that are worked out for all entries of their list behind the requests, in pieces. That they wait stands in the
 * database. How far they have come does not: when the server stops, they begin anew.
 */
import { isEqual } from 'es-toolkit'
import { idsOf } from '../accesses/records'
import { remembered } from '../core/remembered'
import { table } from '../core/table'
import type { Database } from '../runtime'
import { type FormulaGroup, listIdsOf, readFormulaGroups } from './formula-groups'
import { type Entries, keyOf, orderValues, type SettledValue, type Value } from './formula-values'

export interface WaitingFormula {
  elementId: number
  /** Requests leave its values to the pieces as well: they would take too long. */
  isDeferred: boolean
  /** What becomes other than it was is nobody's change, and sets nothing off. */
  isQuiet: boolean
  /** It takes too long for a single entry. */
  restsUntil: string | null
}
const waitingFormulas = table<WaitingFormula>('waitingFormulas', { truths: ['isDeferred', 'isQuiet'] })

const readWaiting = remembered(
  ['waitingFormulas'],
  (database, _: 'all') => new Map(waitingFormulas.findAll(database, 'TRUE').map(each => [each.elementId, each])),
)
const listsThatWait = 'SELECT DISTINCT listId AS id FROM waitingFormulas JOIN elements ON elements.id = elementId'
export const findWaitingGroups = (database: Database): readonly FormulaGroup[] =>
  readFormulaGroups(database, idsOf(database, listsThatWait)).filter(group => findWaiting(database, group))

/** Formulas that rest on each other wait together. */
export const findWaiting = (database: Database, { members }: FormulaGroup): WaitingFormula | undefined => {
  const waiting = readWaiting(database, 'all')
  const found = waiting.size ? members.flatMap(({ element }) => waiting.get(element.id) ?? []) : []
  return found.find(({ isDeferred }) => isDeferred) ?? found[0]
}

/** With all that rests on them. */
export function letWait(
  database: Database,
  groups: readonly FormulaGroup[],
  { isDeferred = false, isQuiet = false } = {},
): void {
  const concerned = new Set(groups)
  for (const group of readFormulaGroups(database, groups.flatMap(listIdsOf))) {
    if (group.grounds.some(ground => concerned.has(ground))) concerned.add(group)
    if (!concerned.has(group)) continue
    findQueue(database, group)?.beginAnew()
    for (const { element } of group.members)
      database
        .prepare(
          `INSERT INTO waitingFormulas (elementId, isDeferred, isQuiet) VALUES (?1, ?2, ?3)
          ON CONFLICT DO UPDATE SET isDeferred = max(isDeferred, ?2)`,
        )
        .run(element.id, Number(isDeferred), Number(isQuiet))
  }
}
/** One that takes too long for a single entry holds up nothing but what rests on it. */
export function letRest(database: Database, group: FormulaGroup, until: string): void {
  letWait(database, [group], { isDeferred: true })
  for (const { element } of group.members)
    database.prepare('UPDATE waitingFormulas SET restsUntil = ? WHERE elementId = ?').run(until, element.id)
}
export function endWaiting(database: Database, group: FormulaGroup): void {
  for (const { element } of group.members)
    database.prepare('DELETE FROM waitingFormulas WHERE elementId = ?').run(element.id)
  queuesOf(database).delete(nameOf(group))
}

/** The values of a group, in the order in which they can be worked out. */
class Queue {
  readonly group: FormulaGroup
  #order: Iterator<SettledValue> | undefined
  /** Those that have changed since: they come behind all others, with what rests on them. */
  readonly #again = new Map<string, Value>()
  /** Of the piece that is being written. */
  #entries: Entries = () => {
    throw new Error('No piece has begun')
  }

  constructor(group: FormulaGroup) {
    this.group = group
  }
  add(values: ReadonlyMap<string, Value>): void {
    if (this.#order) for (const [key, value] of values) this.#again.set(key, value)
  }
  beginAnew(): void {
    this.#order = undefined
    this.#again.clear()
  }
  #begin(values: ReadonlyMap<string, Value>): Iterator<SettledValue> {
    this.#order = orderValues(this.group, values, listId => this.#entries(listId))
    return this.#order
  }
  next(entries: Entries): SettledValue | undefined {
    this.#entries = entries
    for (let order = this.#order ?? this.#begin(this.#findAll()); ; ) {
      const { value: found, done } = order.next()
      if (!done && !this.#again.has(keyOf(found.value))) return found
      if (!done) continue
      if (!this.#again.size) return undefined
      const again = new Map(this.#again)
      this.#again.clear()
      order = this.#begin(again)
    }
  }
  #findAll(): Map<string, Value> {
    const all = new Map<string, Value>()
    for (const formula of this.group.members) {
      const { listId } = formula.element
      for (const { uuid } of this.#entries(listId).values()) {
        const value = { listId, uuid, formula }
        all.set(keyOf(value), value)
      }
    }
    return all
  }
}

const queues = new WeakMap<Database, Map<string, Queue>>()
function queuesOf(database: Database): Map<string, Queue> {
  const known = queues.get(database) ?? new Map<string, Queue>()
  queues.set(database, known)
  return known
}
const nameOf = ({ members }: FormulaGroup) => members.map(({ element }) => element.id).join()
const formulasOf = ({ members }: FormulaGroup) =>
  members.map(({ expression, userId, element }) => [expression, userId, element.elementcategory, element.elementData])

/** Undefined when it has not begun. */
export function findQueue(database: Database, group: FormulaGroup): Queue | undefined {
  const known = queuesOf(database).get(nameOf(group))
  return known && isEqual(formulasOf(known.group), formulasOf(group)) ? known : undefined
}
export function openQueue(database: Database, group: FormulaGroup): Queue {
  const queue = findQueue(database, group) ?? new Queue(group)
  queuesOf(database).set(nameOf(group), queue)
  return queue
}
