/**
 * Asks the server for the fields of lists. Dashboards, search and calendars need those of all lists at the same moment:
 * they go in one request. Each caller gets the answer, or the failure, of its own list.
 */
import { chunk, uniq } from 'es-toolkit'
import { maxListsPerRequest } from '#contract/elements'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import type { Collaborators } from '../interfaces'

interface Question {
  listId: number
  resolve: (elements: ListElement[] | Promise<ListElement[]>) => void
  reject: (error: unknown) => void
}

export interface AskForFields {
  ask(listId: number): Promise<ListElement[]>
  /** Runs what a caller does before it knows whether it has to ask. The questions of others wait for it. */
  prepare(job: () => Promise<unknown>): Promise<void>
}

/** Reading one large list from the device must not hold up the others. */
const maxWaitMs = 50

export function makeAskForFields({ tavrikFetch }: Pick<Collaborators, 'tavrikFetch'>): AskForFields {
  let preparing = 0
  let waiting: Question[] = []
  let timer: ReturnType<typeof setTimeout> | undefined

  const askAlone = (listId: number) => tavrikFetch('GET lists/:listAllId/elements', { listAllId: listId })

  /** A server that doesn't know this request yet is asked for each list alone. */
  const askTogether = (listIds: number[]): Promise<Record<number, ListElement[]>> =>
    tavrikFetch('POST multiple-lists/elements', { listIds }).catch(error => {
      if (TavrikError.from(error).key === 'NOT_FOUND') return {}
      throw error
    })

  async function send(questions: readonly Question[]): Promise<void> {
    const listIds = uniq(questions.map(({ listId }) => listId))
    try {
      const found = listIds.length > 1 ? await askTogether(listIds) : {}
      // The server leaves out what it refuses. Asked alone, it says why.
      for (const { listId, resolve } of questions) resolve(found[listId] ?? askAlone(listId))
    } catch (error) {
      for (const { reject } of questions) reject(error)
    }
  }
  function sendAll(): void {
    timer = undefined
    const questions = waiting
    waiting = []
    for (const some of chunk(questions, maxListsPerRequest)) void send(some)
  }
  function planSending(): void {
    if (!waiting.length || (preparing && timer)) return
    clearTimeout(timer)
    // What a page asks at one moment arrives here message by message, so even without others it is not sent at once.
    timer = setTimeout(sendAll, preparing ? maxWaitMs : 0)
  }

  return {
    ask: listId =>
      new Promise((resolve, reject) => {
        waiting.push({ listId, resolve, reject })
        planSending()
      }),
    async prepare(job) {
      preparing++
      try {
        await job()
      } finally {
        preparing--
        planSending()
      }
    },
  }
}
