import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { type DependencyType, dependencyTypes } from '#shared/constants/data-model/fields'
import { toValue } from '#shared/entries/rules'
import { makeSchedule } from '#shared/entries/schedule'
import { makeRandom } from '#shared/utils/random'
import { openList } from '../lists/testing'

test('whatever a plan asks for, its dates keep every dependency afterwards, and nothing has moved to an earlier day', async () => {
  const { ask, list, field } = await openList()
  const title = field('title').uuid
  const due = field('dueDate').uuid
  const waits = field('dependencies').uuid
  const { below, pick, uuid } = makeRandom(24)
  const uuids = Array.from({ length: 40 }, uuid)
  const dayOf = (day: number) => new Date(Date.UTC(2031, 2, 1 + day)).toISOString().slice(0, 10)
  const plan = uuids.map((own, place) => {
    const first = below(60)
    const awaited = [...new Set(Array.from({ length: place && below(4) }, () => uuids[below(place)] as string))]
    const tags = awaited.map(other => {
      const type = pick(Object.keys(dependencyTypes) as DependencyType[])
      return [other, { type, lag: `${below(9) - 4} ${pick(['day', 'days', 'week'])}` }]
    })
    return {
      uuid: own,
      ...toValue(`${title}_text`, `Task ${place}`),
      ...toValue(`${due}_date`, dayOf(first)),
      ...toValue(`${due}_endDate`, below(3) ? dayOf(first + below(9)) : null),
      ...toValue(`${waits}_references`, awaited),
      ...toValue(`${waits}_tags`, Object.fromEntries(tags)),
    }
  })
  await ask('POST lists/:listAllId/entries-bulk', plan, list)
  const read = async () => {
    const entries = (await ask('POST lists/:listAllId/entries/filter', {}, list)) as ListEntry[]
    return new Map(entries.map(entry => [entry.uuid, entry]))
  }
  const { spareDays } = makeSchedule({ uuid: due }, { uuid: waits }, null)
  const countBroken = (entries: ReadonlyMap<string, ListEntry>) =>
    [...entries.values()]
      .flatMap(entry => (entry[`${waits}_references`] ?? []).map(other => [entry, entries.get(other)] as const))
      .filter(([entry, awaited]) => awaited && spareDays(entry, awaited) < 0).length

  const before = await read()
  expect(countBroken(before)).toBeGreaterThan(5)
  const fields = { ...list, dependencyElementAllId: waits, dateElementAllId: due }
  await ask('PUT lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId', {}, fields)
  const after = await read()
  expect(countBroken(after)).toBe(0)
  for (const [own, entry] of after)
    expect((entry[`${due}_date`] ?? '') >= (before.get(own)?.[`${due}_date`] ?? '')).toBe(true)
})
