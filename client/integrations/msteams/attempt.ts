import { ObservableValue, peek } from '#client/core'
import type { TavrikError } from '#shared/errors/errors'

/** One step at a time, with what went wrong as a sentence. */
export function makeAttempt(usual: string) {
  const problem$ = ObservableValue('')
  const isBusy$ = ObservableValue(false)
  const describe = (error: unknown) => {
    const { description = '', message = '' } = (error ?? {}) as Partial<TavrikError>
    return description || message || usual
  }
  async function attempt(step: () => Promise<unknown>): Promise<void> {
    if (peek(isBusy$)) return
    problem$.setValue('')
    isBusy$.setValue(true)
    try {
      await step()
    } catch (error) {
      problem$.setValue(describe(error))
    } finally {
      isBusy$.setValue(false)
    }
  }
  return { attempt, problem$, isBusy$ }
}
