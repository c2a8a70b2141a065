/** Formulas that follow no change of an entry: what counts the entries due today has another value tomorrow. */
import { memoize } from 'es-toolkit'
import { dayAt, getZone } from '#shared/dates/zones'
import { constantOf } from '#shared/expressions/nodes'
import { isFilterTree } from '#shared/filters/check-tree'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { idsOf } from '../accesses/records'
import { readAccount } from '../accounts/people'
import { nextRound } from '../core/pieces'
import type { Formula } from '../elements/formulas'
import type { Runtime } from '../runtime'
import { defineService } from '../service'
import { defineWorker } from '../worker'
import { readFormulaGroups } from './formula-groups'
import { letWait } from './waiting-formulas'
import waitingFormulas from './waiting-formulas.service'

const quarter = 15 * 60_000
const dayIn = (timezone: string | null | undefined, moment: number) => dayAt(getZone(timezone).wallClock(moment))

const asksForDates = (part: unknown): boolean => {
  if (typeof part !== 'object' || part === null) return false
  const filter = 'filter' in part ? constantOf(part.filter) : undefined
  return (
    (isFilterTree(filter) && getAllFilterTerms(filter).some(({ dateType }) => dateType !== undefined)) ||
    Object.values(part).some(asksForDates)
  )
}

/** Those that ask for dates: days begin where whoever made a formula lives. */
export async function renewFormulas(
  runtime: Runtime,
  hasNewDay: (timezone: string | null | undefined) => boolean,
): Promise<void> {
  const { database } = runtime
  const isDue = memoize((userId: number | undefined) =>
    hasNewDay(userId === undefined ? undefined : readAccount(database, userId)?.timezone),
  )
  const withFormulas = 'SELECT DISTINCT listId AS id FROM elements WHERE formulaData IS NOT NULL'
  for (const listId of idsOf(database, withFormulas)) {
    const isDueHere = ({ element, expression, userId }: Formula) =>
      element.listId === listId && isDue(userId) && asksForDates(expression)
    const due = readFormulaGroups(database, [listId]).filter(({ members }) => members.some(isDueHere))
    if (due.length) await runtime.writeAs({})(() => ({ result: letWait(database, due) }))
    await nextRound()
  }
  await waitingFormulas(runtime).rest()
}

export default defineService(runtime => {
  let lookedAt: number | undefined
  return defineWorker({
    about: 'Formulas of a new day',
    // In every zone days begin at a quarter of an hour.
    next: () => [{ key: 'day', at: lookedAt && (Math.floor(lookedAt / quarter) + 1) * quarter }],
    async work() {
      const before = lookedAt
      const now = Date.now()
      await renewFormulas(runtime, timezone => before === undefined || dayIn(timezone, before) !== dayIn(timezone, now))
      lookedAt = now
    },
  })(runtime)
})
