import { ObservableValue } from '#client/core'
import type { TavrikError } from '#shared/errors/errors'

/** Takes a step, and says in a sentence what went wrong. */
export function makeAttempt(usual: string) {
  const problem$ = ObservableValue('')
  const describe = (error: unknown) => {
    const { description = '', message = '' } = (error ?? {}) as Partial<TavrikError>
    return description || message || usual
  }
  async function attempt(step: () => Promise<unknown>): Promise<void> {
    problem$.setValue('')
    try {
      await step()
    } catch (error) {
      problem$.setValue(describe(error))
    }
  }
  return { attempt, problem$ }
}
