/**
 * Writes that arrive together share one commit, since that is what takes long. One that fails takes nobody along: the
 * first has the transaction to itself, the others a savepoint each. Nothing may be answered before `settled`: what a
 * request read may not be on the disk yet.
 */
import type { Clock } from '../clock'
import type { Database } from '../runtime'
import type { Faults } from './faults'
import { forgetReads, rememberReads } from './remembered'

interface Group {
  settled: Promise<void>
  end(error?: unknown): void
  followers: (() => void)[]
}

export function makeCommits(database: Database, clock: Clock, faults: Faults) {
  rememberReads(database)
  const forgetters = [() => forgetReads(database)]
  let open: Group | undefined

  function begin(): Group {
    database.exec('BEGIN IMMEDIATE')
    let end: Group['end'] = () => {}
    const settled = new Promise<void>((resolve, reject) => {
      end = error => (error ? reject(error) : resolve())
    })
    settled.catch(() => {})
    setImmediate(commit)
    return { settled, end, followers: [] }
  }

  function commit(): void {
    if (!open) return
    const { followers, end } = open
    try {
      clock.save()
      faults.meetCommit()
      database.exec('COMMIT')
    } catch (error) {
      lose(error)
      return
    }
    open = undefined
    for (const follow of followers) follow()
    end()
  }

  function lose(error: unknown): void {
    if (database.isTransaction) database.exec('ROLLBACK')
    const lost = open
    open = undefined
    for (const forget of forgetters) forget()
    lost?.end(error)
  }

  return {
    /**
     * All of it or nothing. `follow` runs after the commit, before the answer. `isLarge`: it may change many pages.
     * Below a savepoint each statement walks through all that were changed since, which took minutes for 100,000
     * entries: so it begins a commit.
     */
    async write<T>(change: () => T, follow: (made: T) => void, { isLarge = false } = {}): Promise<T> {
      if (isLarge) commit()
      const isFirst = !open
      open ??= begin()
      const { settled, followers } = open
      if (!isFirst) database.prepare('SAVEPOINT write').run()
      try {
        const made = change()
        if (!isFirst) database.prepare('RELEASE write').run()
        followers.push(() => follow(made))
        return settled.then(() => made)
      } catch (error) {
        // A full disk ends the whole transaction, not only this savepoint.
        if (!database.isTransaction) lose(error)
        else database.exec(isFirst ? 'ROLLBACK; BEGIN IMMEDIATE' : 'ROLLBACK TO write; RELEASE write')
        forgetReads(database)
        throw error
      }
    },
    settled: async (): Promise<void> => open?.settled,
    onLoss: (forget: () => void): void => void forgetters.push(forget),
    /** Commits at once what is open. */
    finish: commit,
  }
}
export type Commits = ReturnType<typeof makeCommits>
