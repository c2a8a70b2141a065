/** Brings the areas' states to the router: each waits for its modules, its view and what every state has to know. */
import type { StateDeclaration, Transition, UIRouter } from '@uirouter/core'
import type { Injector, Stop } from '#client/core'
import type { Later, NamedState, Resolves, StateContext } from './states'

interface Found {
  states: readonly NamedState[]
  /** For every state. */
  resolves: Resolves
}

export function registerStates(router: UIRouter, injector: Injector, { states, resolves }: Found): void {
  for (const state of states) router.stateRegistry.register(declare(state, injector, resolves))
  // An address that leads nowhere leads to the start.
  router.urlService.rules.otherwise('/')
}

type AnyStep<T> = ((context: StateContext) => T) | Later<T>
const asLater = <T>(step: AnyStep<T>): Later<T> => (typeof step === 'function' ? { after: [], step } : step)

function declare({ name, url, module, view, resolve, params, redirectTo, onEnter }: NamedState, injector: Injector, standard: Resolves): StateDeclaration {
  const contextOf = (transition: Transition): StateContext => ({
    service: service => injector.get(service),
    params: transition.params(),
    transition,
    state: name,
  })
  const resolved = (token: string, { after, step }: Later<unknown>, waitsFor: readonly string[] = []) => ({
    token,
    deps: ['$transition$', ...after, ...waitsFor],
    resolveFn: (transition: Transition, ...values: unknown[]) => step(contextOf(transition), named(after, values)),
  })
  /** Outside of the resolves: waits for those that the step names. */
  const run = async <T>({ after, step }: Later<T>, transition: Transition): Promise<T> => {
    const values = await Promise.all(after.map(token => transition.injector().getAsync(token)))
    return step(contextOf(transition), named(after, values))
  }

  const modules = `$modules of ${name}`
  const load = { after: [], step: ({ service }: StateContext) => module && service('tavrikLazyLoad').load(module) }
  // What every state has to know lies in no lazy module, so only the state's own resolves wait for those.
  const own = Object.entries({ ...resolve, ...standard }).map(([token, step]) => resolved(token, asLater(step), token in standard ? [] : [modules]))
  const redirect = isStep(redirectTo) ? asLater(redirectTo) : redirectTo && { after: [], step: () => redirectTo }
  let leave: Stop | undefined
  return {
    name,
    url,
    params: params as StateDeclaration['params'],
    resolve: [resolved(modules, load), ...own, ...(view ? [resolved('view', asLater(view))] : [])] as never,
    redirectTo: redirect && (transition => run(redirect, transition) as never),
    onEnter: async transition => {
      leave = onEnter && (await run(asLater(onEnter), transition))
    },
    onExit: () => leave?.(),
  }
}

const isStep = (thing: NamedState['redirectTo']): thing is Exclude<NamedState['redirectTo'], string | { state: string } | undefined> =>
  typeof thing === 'function' || (typeof thing === 'object' && 'step' in thing)

const named = (names: readonly string[], values: readonly unknown[]) => Object.fromEntries(names.map((name, index) => [name, values[index]]))
