import type { Collaborators, PartFactories } from '../interfaces'

/**
 * Puts the parts of a store together. Each is made when something is first asked of it, so parts can take each other in
 * any order and in circles, as long as they ask nothing of each other while they are made.
 */
export function assemble(makers: PartFactories, given: Partial<Collaborators>): Collaborators {
  const collaborators = { ...given } as Collaborators
  addParts(collaborators, makers)
  return collaborators
}

/** Those that are there already stay. */
export function addParts(collaborators: Collaborators, makers: PartFactories): void {
  for (const [name, make] of Object.entries(makers)) {
    if (name in collaborators) continue
    let made: object | undefined
    const part = () => {
      made ??= make(collaborators) as object
      return made
    }
    // Over a function, since some parts are called themselves.
    const standIn = new Proxy(() => {}, {
      get: (_, member) => Reflect.get(part(), member),
      apply: (_, __, args) => (part() as (...args: unknown[]) => unknown)(...args),
    })
    Object.assign(collaborators, { [name]: standIn })
  }
}
