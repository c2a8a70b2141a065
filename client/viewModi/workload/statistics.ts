/**
 * How many hours of work people have on which days. Knows no list: whoever has tasks says what they are.
 *
 * A task costs the same however long it lasts: its hours a day are worked out, and nothing is booked on single days, so
 * one that ends in the year 9999 stops nobody.
 */
import type { DaySpan } from '#shared/dates/entry-dates'
import { isoWeekdayOf } from '#shared/dates/zones'

export interface WorkloadTask {
  uuid: string
  /** Null: it has no date. */
  days: DaySpan | null
  /** Of all who work on it together. */
  hours: number
  /** Nobody: then it is booked on `unassignedFakeUser`. */
  userIds: readonly number[]
  isDone: boolean
}
/** Whose work nobody has. No real user has this id. */
export const unassignedFakeUser = { id: -1 } as const

/** Days off count as working days only for a task that has no other. */
export interface DaysOff {
  excludeSaturdays: boolean
  excludeSundays: boolean
}
export interface WorkloadRules extends DaysOff {
  /** In hours. */
  maxWorkloadPerDayAndUser: number
}

export interface WorkloadStats {
  /** In hours. */
  workload: number
  workloadOfOpenTasks: number
  entryCount: number
  openEntryCount: number
}
export const getEmptyWorkloadStats = (): WorkloadStats => ({
  workload: 0,
  workloadOfOpenTasks: 0,
  entryCount: 0,
  openEntryCount: 0,
})

/** From the lightest. */
export const workloadEvaluations = ['FINE', 'WARNING', 'PROBLEMATIC'] as const
export type WorkloadEvaluation = (typeof workloadEvaluations)[number]

export interface ColumnWorkload extends WorkloadStats {
  /** Of its worst day. */
  evaluation: WorkloadEvaluation
  evaluationOfOpenTasks: WorkloadEvaluation
}
export interface UserWorkload {
  /** One for each column that was asked for. */
  columns: readonly ColumnWorkload[]
  /** The nearest days with work outside of them. */
  before: number | null
  after: number | null
}

export const shouldDateBeExcluded = (day: number, { excludeSaturdays, excludeSundays }: DaysOff): boolean => {
  const weekday = isoWeekdayOf(day)
  return (excludeSaturdays && weekday === 6) || (excludeSundays && weekday === 7)
}

/** How often a weekday comes, by its distance from 1 January 1970. */
const countWeekday = ({ firstDay, lastDay }: DaySpan, first: number) =>
  Math.floor((lastDay - first) / 7) - Math.floor((firstDay - 1 - first) / 7)
export function countExcludedDays(days: DaySpan, { excludeSaturdays, excludeSundays }: DaysOff): number {
  return (excludeSaturdays ? countWeekday(days, 2) : 0) + (excludeSundays ? countWeekday(days, 3) : 0)
}
export const countDays = ({ firstDay, lastDay }: DaySpan): number => lastDay - firstDay + 1
const countWorkingDays = (days: DaySpan, daysOff: DaysOff) => countDays(days) - countExcludedDays(days, daysOff)

/** Of a day's maximum, in whole percent. */
export const getWorkloadPercentage = (hours: number, { maxWorkloadPerDayAndUser: most }: WorkloadRules): number => {
  if (hours <= 0) return 0
  return most > 0 ? Math.round((hours / most) * 100) : Number.POSITIVE_INFINITY
}
export function evaluateWorkloadOnDay(hours: number, day: number, rules: WorkloadRules): WorkloadEvaluation {
  if (hours > 0 && shouldDateBeExcluded(day, rules)) return 'PROBLEMATIC'
  const percentage = getWorkloadPercentage(hours, rules)
  if (percentage > 100) return 'PROBLEMATIC'
  return percentage >= 90 ? 'WARNING' : 'FINE'
}

/** The part of a task that one person has. */
interface Share {
  task: WorkloadTask
  /** In all, and on each of its days. */
  hours: number
  hoursPerDay: number
  /** All of its days are days off, and count. */
  isOnDaysOff: boolean
}

function book(stats: WorkloadStats, { isDone }: WorkloadTask, hours: number): void {
  stats.workload += hours
  stats.entryCount++
  if (isDone) return
  stats.workloadOfOpenTasks += hours
  stats.openEntryCount++
}

/** Sums of hours end with the noise of halves and thirds, which would turn a full day into too much. */
const withoutNoise = (hours: number) => Math.round(hours * 1e6) / 1e6

/** The hours of neighbouring days. Only what begins and ends there changes them from one day to the next. */
class DailyHours {
  readonly #days: DaySpan
  /** Days off have hours of their own. */
  readonly #usual: Float64Array
  readonly #always: Float64Array

  constructor(days: DaySpan) {
    this.#days = days
    this.#usual = new Float64Array(countDays(days) + 1)
    this.#always = new Float64Array(countDays(days) + 1)
  }
  add({ hoursPerDay, isOnDaysOff }: Share, part: DaySpan): void {
    const changes = isOnDaysOff ? this.#always : this.#usual
    const from = part.firstDay - this.#days.firstDay
    const to = part.lastDay + 1 - this.#days.firstDay
    changes[from] = (changes[from] as number) + hoursPerDay
    changes[to] = (changes[to] as number) - hoursPerDay
  }
  /** For each column, the evaluation of its worst day. */
  evaluate(columns: readonly DaySpan[], rules: WorkloadRules): WorkloadEvaluation[] {
    let [usual, always, place] = [0, 0, 0]
    return columns.map(({ lastDay }) => {
      let worst = 0
      for (; place <= lastDay - this.#days.firstDay; place++) {
        usual += this.#usual[place] as number
        always += this.#always[place] as number
        const day = this.#days.firstDay + place
        const hours = withoutNoise(always + (shouldDateBeExcluded(day, rules) ? 0 : usual))
        worst = Math.max(worst, workloadEvaluations.indexOf(evaluateWorkloadOnDay(hours, day, rules)))
      }
      return workloadEvaluations[worst] as WorkloadEvaluation
    })
  }
}

/** The last working day of a task before another day, or the first one after it. */
function findWorkday({ task: { days }, isOnDaysOff }: Share, from: number, way: 1 | -1, daysOff: DaysOff) {
  if (!days) return undefined
  let day = way < 0 ? Math.min(days.lastDay, from) : Math.max(days.firstDay, from)
  while (!isOnDaysOff && day >= days.firstDay && day <= days.lastDay && shouldDateBeExcluded(day, daysOff)) day += way
  return day >= days.firstDay && day <= days.lastDay ? day : undefined
}

interface Answer {
  columns: readonly DaySpan[]
  rules: WorkloadRules
  workload: UserWorkload
}

export type WorkloadStatistics = ReturnType<typeof makeWorkloadStatistics>

export function makeWorkloadStatistics(daysOff: DaysOff) {
  const sharesByUser = new Map<number, Map<string, Share>>()
  /** The last answer for each user, until one of their tasks changes: most changes concern one of many people. */
  const answers = new Map<number, Answer>()
  const none: ReadonlyMap<string, Share> = new Map()
  const sharesOf = (userId: number) => sharesByUser.get(userId) ?? none
  const usersOf = ({ userIds }: WorkloadTask) => (userIds.length ? userIds : [unassignedFakeUser.id])
  const countIn = ({ isOnDaysOff }: Share, days: DaySpan) =>
    isOnDaysOff ? countDays(days) : countWorkingDays(days, daysOff)

  function workOut(userId: number, columns: readonly DaySpan[], rules: WorkloadRules): UserWorkload {
    const first = columns[0]
    const last = columns.at(-1)
    if (!first || !last) return { columns: [], before: null, after: null }
    const range = { firstDay: first.firstDay, lastDay: last.lastDay }
    const stats = columns.map(getEmptyWorkloadStats)
    const all = new DailyHours(range)
    const open = new DailyHours(range)
    let [before, after] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
    for (const share of sharesOf(userId).values()) {
      const { days, isDone } = share.task
      if (!days) continue
      if (days.firstDay < range.firstDay && before < range.firstDay - 1)
        before = Math.max(before, findWorkday(share, range.firstDay - 1, -1, daysOff) ?? before)
      if (days.lastDay > range.lastDay && after > range.lastDay + 1)
        after = Math.min(after, findWorkday(share, range.lastDay + 1, 1, daysOff) ?? after)
      const part = overlap(days, range)
      if (!part) continue
      all.add(share, part)
      if (!isDone) open.add(share, part)
      for (const [place, column] of columns.entries()) {
        const inColumn = overlap(part, column)
        const count = inColumn ? countIn(share, inColumn) : 0
        if (count > 0) book(stats[place] as WorkloadStats, share.task, share.hoursPerDay * count)
      }
    }
    const evaluations = all.evaluate(columns, rules)
    const evaluationsOfOpenTasks = open.evaluate(columns, rules)
    return {
      columns: stats.map((each, place) => ({
        ...each,
        workload: withoutNoise(each.workload),
        workloadOfOpenTasks: withoutNoise(each.workloadOfOpenTasks),
        evaluation: evaluations[place] as WorkloadEvaluation,
        evaluationOfOpenTasks: evaluationsOfOpenTasks[place] as WorkloadEvaluation,
      })),
      before: Number.isFinite(before) ? before : null,
      after: Number.isFinite(after) ? after : null,
    }
  }

  return {
    add(task: WorkloadTask): void {
      const userIds = usersOf(task)
      const hours = task.hours / userIds.length
      const workingDays = task.days ? countWorkingDays(task.days, daysOff) : 0
      const isOnDaysOff = workingDays === 0
      const hoursPerDay = task.days ? hours / (workingDays || countDays(task.days)) : 0
      for (const userId of userIds) {
        const shares = sharesByUser.get(userId) ?? new Map<string, Share>()
        sharesByUser.set(userId, shares.set(task.uuid, { task, hours, hoursPerDay, isOnDaysOff }))
        answers.delete(userId)
      }
    },
    remove(task: WorkloadTask): void {
      for (const userId of usersOf(task)) {
        sharesByUser.get(userId)?.delete(task.uuid)
        answers.delete(userId)
      }
    },
    /** Columns are neighbours, in their order. */
    getWorkloadOfUser(userId: number, columns: readonly DaySpan[], rules: WorkloadRules): UserWorkload {
      const known = answers.get(userId)
      if (known?.columns === columns && known.rules === rules) return known.workload
      const workload = workOut(userId, columns, rules)
      answers.set(userId, { columns, rules, workload })
      return workload
    },
    /** Of the worst of these days. */
    getWorstWorkloadEvaluationForUser: (userId: number, days: DaySpan, rules: WorkloadRules): WorkloadEvaluation =>
      workOut(userId, [days], rules).columns[0]?.evaluation ?? 'FINE',
    /** Of the tasks without a date. */
    getUnscheduledWorkloadForUser(userId: number): WorkloadStats {
      const stats = getEmptyWorkloadStats()
      for (const { task, hours } of sharesOf(userId).values()) if (!task.days) book(stats, task, hours)
      return stats
    },
  }
}

const overlap = (one: DaySpan, other: DaySpan): DaySpan | undefined => {
  const days = { firstDay: Math.max(one.firstDay, other.firstDay), lastDay: Math.min(one.lastDay, other.lastDay) }
  return days.firstDay <= days.lastDay ? days : undefined
}

/** "2.5h"; nothing for no hours. */
export const formatWorkload = (hours: number, formatNumber: (number: number) => string = String): string =>
  hours > 0 ? `${formatNumber(Math.round(hours * 100) / 100)}h` : ''

/** What a person can do in a column, in hours. */
export const getWorkloadCapacity = (days: DaySpan, rules: WorkloadRules): number =>
  countWorkingDays(days, rules) * rules.maxWorkloadPerDayAndUser
