import type { Runtime } from './runtime'

export type Service<T> = (runtime: Runtime) => T

/**
 * Something of which each running server has one: `mailer(runtime).send(…)`. It is made at its first use, and ends with
 * what it gave to `runtime.own`. A file `<name>.service.ts` exports one as its default that begins with the server.
 */
export function defineService<T>(make: (runtime: Runtime) => T): Service<T> {
  const made = new WeakMap<Runtime, { service: T }>()
  return runtime => {
    const known = made.get(runtime) ?? { service: make(runtime) }
    made.set(runtime, known)
    return known.service
  }
}
