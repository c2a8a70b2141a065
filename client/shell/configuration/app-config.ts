/**
 * What differs between the products that are built from this client: features that are switched, answers to "what opens
 * here?", and parts of the page that another component takes over. Screens ask `appConfig`; it never changes while the
 * page lives.
 *
 * An area writes its share into a file `<area>.config.ts`, beside its screens:
 *
 *     export default configure(config => config.setInContext('PublishListDialog', ['TavrikUiDialogService'], …))
 *     export default configure('forms', config => config.set('supportsChats', false))
 *
 * Those for one product run after all others, so they win.
 */
import type { Injector, Needs, ServiceName } from '#client/core'
import type { AppType } from '#shared/apps/apps'
import type { ElementName } from './elements'
import { baseFlags, defaultFlags, type Flags } from './flags'

/**
 * Each question with what the asker knows and what the answer is. Areas add theirs:
 * `interface Hooks { canListBeShared: (context: { list: List }) => boolean }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: the areas fill it
export interface Hooks {}
export type HookName = keyof Hooks & string
type ContextOf<Name extends HookName> = Hooks[Name] extends (context: infer Context) => unknown ? Context : undefined
type AnswerOf<Name extends HookName> = Hooks[Name] extends (context: never) => infer Answer ? Answer : never
type ContextArgument<Name extends HookName> = Hooks[Name] extends () => unknown ? [] : [context: ContextOf<Name>]

export interface AppConfigProvider {
  set<Name extends keyof Flags>(name: Name, value: Flags[Name]): void
  /** Flat: a value that is an object replaces the old one whole. */
  assign(flags: Partial<Flags>): void
  /** Null takes the answer away: whoever asks then goes their own way. */
  setInContext<Name extends HookName>(name: Name, hook: null): void
  setInContext<Name extends HookName, const N extends readonly ServiceName[]>(
    name: Name,
    needs: N,
    hook: (services: Needs<N[number]>, ...given: ContextArgument<Name>) => AnswerOf<Name>,
  ): void
  /** The name of what is shown instead, or null for nothing. May take its time, such as to load it. */
  transformComponent<const N extends readonly ServiceName[]>(
    component: ElementName,
    needs: N,
    transform: (services: Needs<N[number]>, context: object) => ElementName | null | Promise<ElementName | null>,
  ): void
}

export interface AppConfig {
  get<Name extends keyof Flags>(name: Name): Flags[Name]
  /** Works the answer out anew each time; null when there is none. */
  getInContext<Name extends HookName>(name: Name, ...given: ContextArgument<Name>): AnswerOf<Name> | null
  getComponent(component: ElementName, context?: object): ElementName | null | Promise<ElementName | null>
}

declare module '#client/core' {
  interface Services {
    appConfig: AppConfig
  }
}

type Step = (config: AppConfigProvider) => void
export interface Configuration {
  appType: AppType | undefined
  step: Step
}
export const configure = (...given: [Step] | [AppType, Step]): Configuration =>
  given.length === 1 ? { appType: undefined, step: given[0] } : { appType: given[0], step: given[1] }

export interface LateAnswers {
  /** For questions that only the areas ask. They hold where no configuration has said otherwise. */
  addUsualAnswers(answers: readonly Configuration[]): void
}

interface Injected {
  needs: readonly ServiceName[]
  run(services: object, context: unknown): unknown
}

export function makeAppConfig(
  appType: AppType,
  configurations: readonly Configuration[],
  injector: Injector,
): AppConfig & LateAnswers {
  const flags: Flags = { ...defaultFlags }
  /** Null where an answer was taken away. */
  type Answers = Map<string, Injected | null>
  const [hooks, usualHooks]: [Answers, Answers] = [new Map(), new Map()]
  const transforms = new Map<string, Injected>()
  function read(products: readonly Configuration[], answers: Answers): void {
    const provider: AppConfigProvider = {
      set: (name, value) => {
        flags[name] = value
      },
      assign: given => Object.assign(flags, given),
      setInContext: (name: string, needs: readonly ServiceName[] | null, run?: unknown) =>
        answers.set(name, needs && { needs, run: run as Injected['run'] }),
      transformComponent: (name, needs, transform) =>
        transforms.set(name, { needs, run: transform as Injected['run'] }),
    }
    for (const wanted of [undefined, appType])
      for (const { step, appType: own } of products) if (own === wanted) step(provider)
  }
  read([configure('base', config => config.assign(baseFlags)), ...configurations], hooks)

  const run = (found: Injected, context: unknown) =>
    found.run(Object.fromEntries(found.needs.map(name => [name, injector.get(name)])), context)
  return {
    addUsualAnswers: answers => read(answers, usualHooks),
    get: name => flags[name],
    getInContext(name, ...[context]) {
      const hook = (hooks.has(name) ? hooks : usualHooks).get(name)
      return (hook ? run(hook, context) : null) as never
    },
    getComponent(component, context = {}) {
      const transform = transforms.get(component)
      return transform ? (run(transform, context) as ElementName | null) : component
    },
  }
}
