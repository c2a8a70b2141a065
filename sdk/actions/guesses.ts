/**
 * An answer does not name every entry that changed with it. The others are written as the change makes them, since the
 * server follows the same rules. But it knew more of the list, and may have left some alone: nothing would ever correct
 * these. So each is put back as soon as the copy has all that the server had by then, and the entry did not come with
 * that. In another list than the one that changed, nothing may come at all.
 */
import type { ListEntry } from '#contract/entries'
import type { Data, InMemoryDb, RecordChange } from '../interfaces'

interface Guess {
  before: ListEntry
  after: ListEntry
  until: string
  /** By the device's clock. */
  notedAt: string
}

type Made = Pick<RecordChange, 'resource' | 'identifiers'> & { before: unknown; after: unknown }

export interface Guesses {
  /**
   * `made`: what was written without being named. `until`: the newest time that the answer has named. Answers with those
   * that can be wrong.
   */
  note(made: readonly Made[], until: string): readonly Made[]
}

/** Until when the copy of a list has all that the server has. */
export const findWatermark = (data: Data, listId: number): string =>
  data.get('LIST_SYNCHRONIZATION', { listId })?.nextWatermark?.updated_at ?? ''

export function makeGuesses(inMemoryDb: InMemoryDb): Guesses {
  const lists = new Map<number, Map<string, Guess>>()

  async function putBack(listId: number): Promise<void> {
    const guesses = lists.get(listId) ?? new Map<string, Guess>()
    const data = inMemoryDb.getData()
    const watermark = findWatermark(data, listId)
    const readAt = data.get('LIST_SYNCHRONIZATION', { listId })?.entries_read_at ?? ''
    const over = [...guesses.values()].filter(({ until, notedAt }) => until <= watermark || notedAt <= readAt)
    for (const { after } of over) guesses.delete(after.uuid)
    if (!guesses.size) lists.delete(listId)
    const isStillSo = (data: Data, { after }: Guess) => data.get('LIST_ENTRY', { listId, uuid: after.uuid }) === after
    if (!over.some(guess => isStillSo(inMemoryDb.getData(), guess))) return
    await inMemoryDb.update(step => {
      for (const guess of over)
        if (isStillSo(step, guess)) step.set('LIST_ENTRY', { listId, uuid: guess.after.uuid }, guess.before)
    })
  }

  inMemoryDb.onChange(changes => {
    for (const { resource, identifiers } of changes) {
      const { listId } = identifiers as { listId: number }
      if (resource !== 'LIST_SYNCHRONIZATION' || !lists.has(listId)) continue
      // Others are still hearing of this change.
      queueMicrotask(() => putBack(listId).catch(error => console.error('Entries were not put right', listId, error)))
    }
  })

  return {
    note(made, until) {
      const notedAt = new Date().toISOString()
      return made.filter(change => {
        const [before, after] = [change.before, change.after] as (ListEntry | undefined)[]
        // Of a list that is not kept here, pages load anew what they show.
        if (change.resource !== 'LIST_ENTRY' || !before || !after) return false
        if (!findWatermark(inMemoryDb.getData(), after.listId)) return false
        const guesses = lists.get(after.listId) ?? new Map<string, Guess>()
        const former = guesses.get(after.uuid)
        lists.set(
          after.listId,
          guesses.set(after.uuid, { before: former?.after === before ? former.before : before, after, until, notedAt }),
        )
        return true
      })
    },
  }
}
