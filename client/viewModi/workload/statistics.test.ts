/*
 * Checks the workload statistics in two ways: small cases with numbers worked out beforehand, and
 * sixty random steps compared with a slow count that books each task day by day. The fixtures give
 * one set of rules, weekends off and 8 hours a day, and a one-day task of which a test changes
 * what it needs. The slow count takes days off from `shouldDateBeExcluded` as the statistics do,
 * but reaches its hours and counts by a separate path.
 */
import { expect, test } from 'vitest'
import { makeRandom } from '#shared/utils/random'
import { daysOfColumn, timeUnits } from './axis/time-units'
import {
  evaluateWorkloadOnDay,
  formatWorkload,
  makeWorkloadStatistics,
  shouldDateBeExcluded,
  unassignedFakeUser,
  type WorkloadTask,
  workloadEvaluations,
} from './statistics'

const rules = { excludeSaturdays: true, excludeSundays: true, maxWorkloadPerDayAndUser: 8 }
/** 5 March 2026. */
const thursday = 20_517
const aTask = (task: Partial<WorkloadTask>): WorkloadTask => ({
  uuid: 'task',
  days: { firstDay: thursday, lastDay: thursday },
  hours: 8,
  userIds: [],
  isDone: false,
  ...task,
})
const oneDay = (day: number) => ({ firstDay: day, lastDay: day })

// Each person gets 12 / 2 = 6 hours, spread over Thursday, Friday and Monday: 2 a day. On Saturday
// and Sunday the task isn't even counted as an entry.
test('two people share twelve hours from Thursday to Monday', () => {
  const statistics = makeWorkloadStatistics(rules)
  statistics.add(aTask({ hours: 12, userIds: [1, 2], days: { firstDay: thursday, lastDay: thursday + 4 } }))
  const days = [0, 1, 2, 3, 4].map(later => oneDay(thursday + later))
  for (const userId of [1, 2]) {
    const { columns } = statistics.getWorkloadOfUser(userId, days, rules)
    expect(columns.map(({ workload, entryCount }) => [formatWorkload(workload), entryCount])).toEqual([
      ...[
        ['2h', 1],
        ['2h', 1],
        ['', 0],
        ['', 0],
      ],
      ['2h', 1],
    ])
  }
})

// 7.12 of 8 hours rounds to 89 percent and 7.16 to 90, where the warning begins. 8 hours are
// exactly 100 percent, which is not yet too much; 8.1 gives 101. Two days after Thursday is a
// Saturday, where a single hour is too much.
test.each([
  ['little', 7.12, 0, 'FINE'],
  ['nearly all', 7.16, 0, 'WARNING'],
  ['a full day', 8, 0, 'WARNING'],
  ['more', 8.1, 0, 'PROBLEMATIC'],
  ['an hour on a day off', 1, 2, 'PROBLEMATIC'],
])('%s', (_name, hours, later, evaluation) => {
  expect(evaluateWorkloadOnDay(hours, thursday + later, rules)).toBe(evaluation)
})

test('a task that never ends costs nobody anything', () => {
  const statistics = makeWorkloadStatistics(rules)
  // Without `userIds` the task goes to the fake user. Day 30,000 is a Tuesday, so the nearest
  // working days are the ones right beside it.
  statistics.add(aTask({ days: { firstDay: thursday, lastDay: 2_932_896 } }))
  const { columns, before, after } = statistics.getWorkloadOfUser(unassignedFakeUser.id, [oneDay(30_000)], rules)
  expect([columns[0]?.entryCount, before, after]).toEqual([1, 29_999, 30_001])
})

/** Books every task on every single day. */
function countByHand(tasks: readonly WorkloadTask[], userId: number, day: number) {
  let [hours, openHours] = [0, 0]
  const found = new Set<string>()
  for (const { uuid, days, hours: all, userIds, isDone } of tasks) {
    if (!days || !userIds.includes(userId)) continue
    const every = Array.from({ length: days.lastDay - days.firstDay + 1 }, (_, later) => days.firstDay + later)
    const working = every.filter(each => !shouldDateBeExcluded(each, rules))
    // A task that has nothing but days off is spread over all of them.
    const booked = working.length ? working : every
    if (!booked.includes(day)) continue
    found.add(uuid)
    hours += all / booked.length / userIds.length
    if (!isDone) openHours += all / booked.length / userIds.length
  }
  return { hours, openHours, found }
}

test('columns of every unit say what single days say, while tasks come and go', () => {
  const { below } = makeRandom(24)
  const statistics = makeWorkloadStatistics(rules)
  let tasks: WorkloadTask[] = []
  for (let step = 0; step < 60; step++) {
    const firstDay = thursday + below(120)
    const task = aTask({
      uuid: `${step}`,
      days: below(8) ? { firstDay, lastDay: firstDay + below(below(4) ? 6 : 90) } : null,
      hours: below(40),
      userIds: below(2) ? [1] : [1, 2],
      isDone: below(3) === 0,
    })
    tasks.push(task)
    statistics.add(task)
    const gone = below(3) ? undefined : tasks[below(tasks.length)]
    if (!gone) continue
    tasks = tasks.filter(each => each !== gone)
    statistics.remove(gone)
  }
  for (const unit of timeUnits) {
    // Each unit numbers its columns on a scale of its own, so each needs its own start.
    const start = { day: thursday + 20, week: 2933, month: 675, quarter: 225, year: 56 }[unit]
    const columns = [0, 1, 2].map(later => daysOfColumn(start + later, unit, 1))
    const workload = statistics.getWorkloadOfUser(1, columns, rules)
    for (const [place, { firstDay, lastDay }] of columns.entries()) {
      const days = Array.from({ length: lastDay - firstDay + 1 }, (_, later) => {
        const day = firstDay + later
        return { day, ...countByHand(tasks, 1, day) }
      })
      // Rounded as the statistics round, so that noise in the sums can't put the two on different
      // sides of a limit.
      const worst = Math.max(
        ...days.map(({ day, openHours }) =>
          workloadEvaluations.indexOf(evaluateWorkloadOnDay(Math.round(openHours * 1e6) / 1e6, day, rules)),
        ),
      )
      const found = workload.columns[place]
      expect(found?.workload, unit).toBeCloseTo(days.reduce((sum, { hours }) => sum + hours, 0))
      // A task on several days of a column counts once, hence the set.
      expect(found?.entryCount, unit).toBe(new Set(days.flatMap(({ found }) => [...found])).size)
      expect(found?.evaluationOfOpenTasks, unit).toBe(workloadEvaluations[worst])
    }
  }
})
