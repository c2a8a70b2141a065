import type { Services } from '../services'

/** Names a value that a component offers to everything inside it. */
export interface Context<T> {
  readonly name: string
  /** Only for the type checker: keeps contexts of different types apart. */
  readonly type?: T
}

export const defineContext = <T>(name: string): Context<T> => ({ name })

export interface Injector {
  /** Whether any module makes it. */
  has(name: string): boolean
  get<Name extends keyof Services>(name: Name): Services[Name]
}

export const ServicesContext = defineContext<Injector>('services')
