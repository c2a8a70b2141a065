import { delay } from 'es-toolkit'
import { ifRefused } from './if-refused'

/** Somebody has pressed a button and waits for the question. */
const maxWaitMs = 2000

/**
 * For a question to which a wrong "nothing" would mislead, such as who can read this. Undefined: it can't be found out now,
 * and the question has to say so. `refused` is for whoever may not know.
 */
export const findOut = <T>(asking: Promise<T>, refused: T): Promise<T | undefined> =>
  Promise.race([asking.catch(ifRefused(refused)).catch(() => undefined), delay(maxWaitMs).then(() => undefined)])
