/** Formulas that count what is due today have other values tomorrow. */
import { constantOf } from '#shared/expressions/nodes'
import { isFilterTree } from '#shared/filters/check-tree'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { readFormulas } from '../elements/formulas'
import { log } from '../log'
import { defineService } from '../service'
import { changeEntries } from './step'

const quarter = 15 * 60_000
const today = () => new Date().toDateString()

const asksForDates = (part: unknown): boolean => {
  if (typeof part !== 'object' || part === null) return false
  const filter = 'filter' in part ? constantOf(part.filter) : undefined
  return (
    (isFilterTree(filter) && getAllFilterTerms(filter).some(({ dateType }) => dateType !== undefined)) ||
    Object.values(part).some(asksForDates)
  )
}

export default defineService(runtime => {
  const { database } = runtime
  let day: string | undefined
  let round: Promise<unknown> = Promise.resolve()

  async function renew(): Promise<void> {
    if (day === today()) return
    day = today()
    const listIds = new Set(
      readFormulas(database).all.flatMap(({ element, expression }) => (asksForDates(expression) ? element.listId : [])),
    )
    for (const listId of listIds)
      await runtime.writeAs({})(({ now }) =>
        changeEntries({ database, caller: {}, now }, step => step.workOut([listId])),
      )
  }
  const look = () => {
    round = round.then(renew).catch(error => log('Formulas of a new day', error))
  }
  const looking = setInterval(look, quarter)
  look()
  runtime.own(() => {
    clearInterval(looking)
    return round
  })
})
