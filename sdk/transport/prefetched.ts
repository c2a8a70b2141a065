/**
 * Answers that were asked for before anybody needed them. Each goes to the first who asks the same.
 * Always true: a failure is nobody's. Whoever needs the answer then asks, and is told why there is none.
 */
import { isEqual } from 'es-toolkit'
import { type AskArguments, askedFor, type RequestName } from '#contract/define'

/**
 * In milliseconds since the answer came. Whoever comes later is answered anew: mostly they ask because they have heard
 * of a change.
 */
const lifetime = 10_000

export interface Prefetched<Name extends RequestName = RequestName> {
  request: Name
  asked: AskArguments<Name>
  answer: Promise<unknown>
  /** Nobody has told what changed since it was asked. */
  onUsed?(): void
}

/** As it is sent: members that are undefined stay here, and the parts of a query have no order. */
function questionOf(request: string, asked: readonly unknown[]): unknown {
  const { address, body = null } = askedFor(request, asked)
  const [path, query = ''] = address.split('?')
  return { request, path, query: query.split('&').sort(), body: JSON.parse(JSON.stringify(body)) }
}

/** `getOwner`: who is signed in. What was meant for one person is no answer for the next. */
export function makePrefetched(getOwner: () => string | undefined) {
  let kept: (Prefetched & { question: unknown; owner: string | undefined; answeredAt: number })[] = []
  return {
    clear(): void {
      kept = []
    },
    keep<Name extends RequestName>(prefetched: Prefetched<Name>): void {
      const question = questionOf(prefetched.request, prefetched.asked)
      const each = {
        ...(prefetched as unknown as Prefetched),
        question,
        owner: getOwner(),
        answeredAt: Number.POSITIVE_INFINITY,
      }
      const noteAnswer = () => {
        each.answeredAt = Date.now()
      }
      // It may fail before anybody asks.
      prefetched.answer.then(noteAnswer, noteAnswer)
      kept.push(each)
    },
    /** Undefined: nobody has asked this before. */
    take(request: string, asked: readonly unknown[]): Promise<unknown> | undefined {
      if (!kept.length) return undefined
      kept = kept.filter(({ owner, answeredAt }) => owner === getOwner() && Date.now() - answeredAt < lifetime)
      const question = kept.some(each => each.request === request) && questionOf(request, asked)
      const found = kept.find(each => isEqual(each.question, question))
      if (!found) return undefined
      kept = kept.filter(each => each !== found)
      found.onUsed?.()
      return found.answer
    },
  }
}
