/** Works out the formulas that wait, a piece at a time, so that others are answered in between. */
import { delay } from 'es-toolkit'
import { countEffort, TooMuchEffort, withinEffort } from '#shared/utils/effort'
import type { Database, Runtime } from '../runtime'
import { defineWorker } from '../worker'
import { type FormulaGroup, listIdsOf, whyUnknown } from './formula-groups'
import { openWork } from './formulas'
import { followGaps, settingNothingOff } from './gaps'
import { heldLists } from './held-lists'
import { changeEntries } from './step'
import { endWaiting, findWaiting, findWaitingGroups, letRest, openQueue } from './waiting-formulas'

/** A twentieth of a second. */
const stepsOfPiece = 500_000
/** In milliseconds, for the others. */
const pause = 20
/** More than a second for one entry: no piece is that long. */
const maxStepsOfValue = 5_000_000
const heavyRestsMs = 60 * 60_000
/** In milliseconds. People need not be told of what they don't notice. */
const toldAfter = 1000

const groupOf = (database: Database, elementId: number) =>
  findWaitingGroups(database).find(({ members }) => members.some(({ element }) => element.id === elementId))

const restsOnWaiting = (database: Database, { grounds }: FormulaGroup) =>
  grounds.some(ground => findWaiting(database, ground) !== undefined)

/** Says whether it was the last one. */
function workOnPiece({ database }: Runtime, elementId: number, now: string) {
  const group = groupOf(database, elementId)
  const waiting = group && findWaiting(database, group)
  if (!group || !waiting) return { result: true }
  const queue = openQueue(database, group)
  // Another change has taken too long meanwhile.
  if (restsOnWaiting(database, group)) return { result: true }
  const isUnknown = whyUnknown(database, group) !== undefined

  const { result, changes } = changeEntries({ database, caller: {}, now }, step => {
    const work = openWork({ database, held: heldLists(database), step })
    let steps = 0
    const count = (taken: number) => {
      steps += taken
    }
    let end: 'done' | 'tooHeavy' | undefined
    while (!end && steps < stepsOfPiece) {
      const next = queue.next(step.entries)
      try {
        if (next) withinEffort(maxStepsOfValue, () => countEffort(() => work.settle(next, isUnknown), count))
        else end = 'done'
      } catch (error) {
        if (!(error instanceof TooMuchEffort)) throw error
        end = 'tooHeavy'
      }
    }
    work.finish()
    return end
  })
  if (result === 'done') endWaiting(database, group)
  if (result === 'tooHeavy') letRest(database, group, new Date(Date.parse(now) + heavyRestsMs).toISOString())
  const made = waiting.isQuiet ? changes.map(settingNothingOff) : changes
  return {
    result: result !== undefined,
    changes: result ? [...made, ...followGaps({ database, now }, listIdsOf(group))] : made,
  }
}

export default defineWorker({
  about: 'Formulas',
  next({ database }, { others }) {
    return findWaitingGroups(database).flatMap(group => {
      const waiting = findWaiting(database, group)
      const key = group.members[0]?.element.id
      // First what it rests on.
      if (!waiting || !key || others.includes(key) || restsOnWaiting(database, group)) return []
      return { key, at: Date.parse(waiting.restsUntil ?? '') || 0 }
    })
  },
  async work({ key }, { runtime, signal }) {
    const { database } = runtime
    const begunAt = performance.now()
    let isTold = false
    try {
      while (!signal.aborted && !(await runtime.writeAs({})(({ now }) => workOnPiece(runtime, key, now)))) {
        if (!isTold && performance.now() - begunAt > toldAfter) {
          isTold = true
          const listIds = listIdsOf(groupOf(database, key) ?? { members: [] })
          await runtime.writeAs({})(({ now }) => ({ result: null, changes: followGaps({ database, now }, listIds) }))
        }
        await delay(pause)
      }
    } catch (error) {
      // What the last piece has written may be lost.
      const group = groupOf(database, key)
      if (group) openQueue(database, group).beginAnew()
      throw error
    }
  },
})
