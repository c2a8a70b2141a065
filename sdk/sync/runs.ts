/**
 * Takes all that is queued, asks the server when each last changed, and brings what is outdated up to date: first what
 * pages have asked for, then the most recently active ones, a few at a time. One run at a time; what is queued meanwhile
 * follows when it is over.
 */
import { forEachAsync, orderBy } from 'es-toolkit'
import type { ListTimes, WorkspaceTimes } from '#contract/synchronization'
import type { Collaborators } from '../interfaces'
import { askUntilCurrent } from '../storage/overtaken'
import { OfflineError } from '../transport/tavrik-fetch'
import type { StatusHandler } from './status'
import { isList, type ListSubject, type Subject, subjectOf, type WorkspaceSubject } from './subjects'

const maxAtATime = 3
/**
 * After a failure it is tried again by itself: a request can get lost without anybody noticing that the connection was
 * gone.
 */
export const pauseAfter = (failures: number): number => Math.min(1000 * 2 ** failures, 300_000)

type Times = ListTimes | WorkspaceTimes | null
type Dependencies = Pick<Collaborators, 'inMemoryDb' | 'tavrikFetch' | 'connectionChecker' | 'ended'>

export interface Runs {
  /** Does nothing while one is under way, or there is nothing to do. */
  start(): void
  whenIdle(): Promise<void>
}

/** `synchronize` takes each off the queue. It gets null where the server offers nothing of that name any more. */
export function makeRuns(
  { inMemoryDb, tavrikFetch, connectionChecker, ended }: Dependencies,
  status: StatusHandler,
  synchronize: (subject: Subject, times: Times) => Promise<void>,
): Runs {
  let run: Promise<void> | undefined
  let failures = 0
  const getToken = () => inMemoryDb.getData().get('ACCESS_TOKEN', {})

  async function findTimes(subjects: readonly Subject[]): Promise<(subject: Subject) => Times> {
    const listIds = subjects.filter(isList).map(({ listId }: ListSubject) => listId)
    const workspaceIds = subjects
      .filter((subject): subject is WorkspaceSubject => !isList(subject))
      .map(({ workspaceId }) => workspaceId)
    const [lists, workspaces] = await Promise.all([
      listIds.length
        ? tavrikFetch('POST multiple-lists/updated-at', { listIds })
        : ({} as Record<number, ListTimes | null>),
      workspaceIds.length
        ? tavrikFetch('POST multiple-workspaces/updated-at', { workspaceIds })
        : ({} as Record<number, WorkspaceTimes | null>),
    ])
    return subject => (isList(subject) ? lists[subject.listId] : workspaces[subject.workspaceId]) ?? null
  }

  /**
   * A list that was archived or moved may be back by the time that it is its turn: the others before it can take minutes.
   * Forgotten then, it would be missing here for good, since nothing changes any more.
   */
  const findTimesAgain = (subject: Subject): Promise<Times> =>
    askUntilCurrent(
      inMemoryDb,
      [isList(subject) ? 'LIST' : 'WORKSPACE'],
      async () => (await findTimes([subject]))(subject),
      { id: isList(subject) ? subject.listId : subject.workspaceId },
    )

  async function work(): Promise<void> {
    try {
      while (status.get().todo.length && getToken()) {
        const subjects = status.take()
        const person = getToken()
        const timesOf = await findTimes(subjects)
        const activityOf = (subject: Subject) => Date.parse(timesOf(subject)?.activities ?? '') || 0
        const needed = new Set(inMemoryDb.getNeededListIds())
        const isNeeded = (subject: Subject) => isList(subject) && needed.has(subject.listId)
        const lookAt = async (subject: Subject) => {
          // Who has come meanwhile is asked for anew: what one person has lost, another one may have.
          if (getToken() !== person) return
          const times = timesOf(subject) ?? (await findTimesAgain(subject))
          if (getToken() === person) await synchronize(subject, times)
        }
        await forEachAsync(orderBy(subjects, [isNeeded, activityOf], ['desc', 'desc']), lookAt, {
          concurrency: maxAtATime,
        })
      }
    } catch (error) {
      if (!(error instanceof OfflineError)) console.error('What is kept here could not be brought up to date', error)
    }
    // Right after the last look at the queue, so that nothing falls in between.
    run = undefined
    const { todo, failed } = status.get()
    status.end()
    tryLater(getToken() ? [...todo, ...failed].map(subjectOf) : [])
  }

  function tryLater(subjects: readonly Subject[]): void {
    if (subjects.length) setTimeout(() => ended.aborted || status.queue(subjects), pauseAfter(failures))
    failures = subjects.length ? failures + 1 : 0
  }

  function start(): void {
    if (run || ended.aborted || !connectionChecker.isOnline() || !status.get().todo.length) return
    // Not at once: a run that has nothing to wait for would be over before it is noted.
    run = Promise.resolve().then(work)
  }

  return {
    start,
    async whenIdle() {
      while (run) await run
    },
  }
}
