/**
 * How people show who they are: what turns out wrong is counted, by account and by network. A whole office comes from one
 * network, and signs in at the same moment: so whoever finds the count full of checks that are still running waits for
 * them, since right passwords are taken off it again.
 */
import { TavrikError } from '#shared/errors/errors'
import { type LimitKind, limits, networkOf } from '../limits/limits'
import type { AnyCall } from '../routes'
import { defineService } from '../service'
import { checkKey, type KeyKind } from './keys'
import { readToken } from './tokens'

type Count = readonly [LimitKind, string]
interface Waiting {
  counts: readonly Count[]
  start(): void
  refuse(error: unknown): void
}

/** In one network. A check takes some 100 ms. */
const maxWaiting = 1000

const attempts = defineService(runtime => {
  const { count, giveBack, findRefusal } = limits(runtime)
  const nameOf = ([kind, who]: Count) => `${kind} ${who.toLowerCase()}`
  const running = new Map<string, number>()
  const queues = new Map<string, Waiting[]>()

  function startNext(network: string): void {
    const queue = queues.get(network) ?? []
    for (let next = queue[0]; next; next = queue[0]) {
      const full = next.counts.find(each => findRefusal(...each))
      if (full && running.get(nameOf(full))) return
      queue.shift()
      if (full) {
        next.refuse(findRefusal(...full))
        continue
      }
      for (const each of next.counts) {
        count(...each)
        running.set(nameOf(each), (running.get(nameOf(each)) ?? 0) + 1)
      }
      next.start()
    }
    queues.delete(network)
  }
  function end(counts: readonly Count[]): void {
    for (const name of counts.map(nameOf)) {
      const left = (running.get(name) ?? 1) - 1
      if (left) running.set(name, left)
      else running.delete(name)
    }
  }

  return async <T>(network: string, account: string, check: (forgive: () => void) => T | Promise<T>): Promise<T> => {
    // An account for each network by itself: else anybody could keep the owner out.
    const counts: Count[] = [
      ['signInFromNetwork', network],
      ['signInToAccount', `${account.trim()} ${network}`],
    ]
    const queue = queues.get(network) ?? []
    if (queue.length >= maxWaiting) throw new TavrikError('API_LIMIT_EXCEEDED')
    queues.set(network, queue)
    await new Promise<void>((start, refuse) => {
      queue.push({ counts, start, refuse })
      startNext(network)
    })
    try {
      return await check(() => {
        for (const each of counts) giveBack(...each)
      })
    } finally {
      end(counts)
      startNext(network)
    }
  }
})

/** Counts unless `check` calls what it is given: then it was right, or harmless. */
export const attempt = <T>(
  { runtime, address }: AnyCall,
  account: string,
  check: (forgive: () => void) => T | Promise<T>,
): Promise<T> => attempts(runtime)(networkOf(address), account, check)

/**
 * For whoever comes with the link of a mail. It is looked at first: hashing the password that comes along takes long, and
 * anybody can make up a link.
 */
export const attemptWithKey = <T>(
  call: AnyCall,
  opens: KeyKind,
  token: string,
  act: (subjectId: number) => Promise<T>,
): Promise<T> =>
  attempt(call, `link ${readToken(token).name}`, async forgive => {
    const result = await act(checkKey(call.database, opens, token))
    forgive()
    return result
  })
