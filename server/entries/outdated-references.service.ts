/**
 * Writes entries anew that still show the old title of another one: those that were too many for the commit in which it
 * changed. Others have their turn between two steps, and a restart goes on where the last one ended.
 */
import { readAccount } from '../accounts/people'
import { log } from '../log'
import { defineService } from '../service'
import { followFurther } from './follow-references'

const pauseAfterFailure = 60_000

interface Outdated {
  listId: number
  uuid: string
  userId: number | null
  followedTo: number
}

export default defineService(runtime => {
  const { database } = runtime
  let isEnded = false
  let round: Promise<void> | undefined
  let pause: NodeJS.Timeout | undefined
  const findNext = () => database.prepare('SELECT * FROM outdatedReferences LIMIT 1').get() as Outdated | undefined

  const forget = ({ listId, uuid }: Outdated) =>
    database.prepare('DELETE FROM outdatedReferences WHERE listId = ? AND uuid = ?').run(listId, uuid)

  function follow(outdated: Outdated): Promise<void> {
    const { listId, uuid, userId, followedTo: afterId } = outdated
    const user = userId ? readAccount(database, userId) : undefined
    return runtime.writeAs({ user })(({ now }) => {
      const { changes, followedTo } = followFurther({ database, caller: { user }, now }, { listId, uuid }, afterId)
      if (followedTo)
        database
          .prepare('UPDATE outdatedReferences SET followedTo = ? WHERE listId = ? AND uuid = ?')
          .run(followedTo, listId, uuid)
      else forget(outdated)
      return { result: undefined, changes }
    })
  }

  async function work(): Promise<void> {
    for (let next = findNext(); next && !isEnded; next = findNext()) {
      const outdated = next
      try {
        await follow(outdated)
      } catch (error) {
        log('Titles in references', error)
        // They follow the next change of the title. Until then they hold up none behind them.
        await runtime.writeAs({})(() => ({ result: forget(outdated) }))
      }
      await new Promise(resolve => setImmediate(resolve))
    }
  }

  /** There may be something to do. */
  function wake(): void {
    if (isEnded || round) return
    clearTimeout(pause)
    round = work()
      .catch(error => {
        log('Titles in references', error)
        if (!isEnded) pause = setTimeout(wake, pauseAfterFailure)
      })
      .finally(() => {
        round = undefined
      })
  }
  runtime.own(() => {
    isEnded = true
    clearTimeout(pause)
    return round
  })

  wake()
  return { wake, rest: async () => round }
})
