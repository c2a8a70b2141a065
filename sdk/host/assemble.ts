import type { Collaborators, Parts } from '../interfaces'

type Given = Partial<Collaborators>

/**
 * Puts the parts of a store together. Each is made when something is first asked of it, so parts can take each other in any
 * order and in circles, as long as they ask nothing of each other while they are made.
 */
export function assemble(makers: Parts, given: Given): Collaborators {
  const collaborators: Record<string, unknown> = { ...given }
  const parts = new Map<string, object>()
  for (const [name, make] of Object.entries(makers)) {
    const part = () => {
      const made = parts.get(name) ?? (make(collaborators as unknown as Collaborators) as object)
      parts.set(name, made)
      return made
    }
    // Over a function, since some parts are called themselves.
    collaborators[name] = new Proxy(() => {}, {
      get: (_, member) => Reflect.get(part(), member),
      apply: (_, __, args) => (part() as (...args: unknown[]) => unknown)(...args),
    })
  }
  return collaborators as unknown as Collaborators
}
