/** Brings the areas' states to the router: each waits for its modules, its view and what every state has to know. */
import type { StateDeclaration, Transition, UIRouter } from '@uirouter/core'
import type { Injector, Stop } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import type { ElementRegistry } from '../configuration/elements'
import type { Areas } from '../loading/areas'
import type { NamedState, ResolveAfter, Resolves, StateContext } from './states'

export interface RegisteredRoutes {
  states: readonly NamedState[]
  elements: ElementRegistry
  /** For every state. */
  resolves: Resolves
}

/** Before all others who hear that a step has succeeded. */
export const arrivalPriority = 10_000

export function registerStates(
  router: UIRouter,
  injector: Injector,
  { states, elements, resolves }: RegisteredRoutes,
): void {
  // The router leaves out the states inside a missing one too.
  const present = states.filter(({ element }) => typeof element !== 'string' || elements.has(element))
  const declared = new Map(
    present.map(state => [state.name, declare(state, injector, elements, state.isLastResort ? {} : resolves)]),
  )
  for (const { declaration } of declared.values()) router.stateRegistry.register(declaration)
  // Not in the router's own hooks for that: a step can be given up after them, and the screen that stays would be left
  // without its effects.
  const change = (transition: Transition) => {
    for (const { name = '' } of transition.exiting()) declared.get(name)?.exit()
    for (const { name = '' } of transition.entering()) declared.get(name)?.enter(transition)
  }
  router.transitionService.onSuccess({}, change, { priority: arrivalPriority })
  router.urlService.config.strictMode(false)
  // An address that leads nowhere leads to the start.
  router.urlService.rules.otherwise('/')
}

/** Before all else of a step to any screen but those of the entrance. Home does with what comes before the areas. */
export function waitForAreas(
  { transitionService }: UIRouter,
  { states }: RegisteredRoutes,
  areas: Pick<Areas, 'addForm' | 'addHome' | 'add'>,
  isGuest: () => boolean,
): void {
  const stateOf = new Map(states.map(state => [state.name, state]))
  function addWhatItNeeds(transition: Transition): Promise<void> | undefined {
    const { isEntrance, isLastResort, isHome, isForm } = stateOf.get(transition.to().name ?? '') ?? {}
    if (isEntrance || isLastResort) return undefined
    if (isForm && isGuest()) return areas.addForm()
    return isHome || isForm ? areas.addHome() : areas.add()
  }
  // The router's own hooks, which resolve and redirect, have at most 1000.
  transitionService.onStart({}, addWhatItNeeds, { priority: 2000 })
}

type AnyStep<T> = ((context: StateContext) => T) | ResolveAfter<T>
const asLater = <T>(step: AnyStep<T>): ResolveAfter<T> => (typeof step === 'function' ? { after: [], step } : step)

function viewOf(
  { view, element, otherElement }: NamedState,
  elements: ElementRegistry,
): ResolveAfter<unknown> | undefined {
  if (!element) return view && asLater(view)
  const { after, step } = typeof element === 'string' ? asLater(() => element) : element
  const notSupported = () => Promise.reject(new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP'))
  return {
    after: [...after, ...(otherElement?.after ?? [])],
    async step(context, resolved) {
      const wanted = (await otherElement?.step(context, resolved)) ?? step(context, resolved)
      const shown = await context.service('appConfig').getComponent(wanted)
      return ((shown && elements.get(shown)) ?? notSupported)()
    },
  }
}

function declare(state: NamedState, injector: Injector, elements: ElementRegistry, standard: Resolves) {
  const { name, url, module, resolve, params, redirectTo, title, onEnter, later } = state
  const view = viewOf(state, elements)
  const contextOf = (transition: Transition): StateContext => ({
    service: service => injector.get(service),
    params: transition.params(),
    transition,
    state: name,
  })
  const resolved = (token: string, { after, step }: ResolveAfter<unknown>, waitsFor: readonly string[] = []) => ({
    token,
    deps: ['$transition$', ...after, ...waitsFor],
    resolveFn: (transition: Transition, ...values: unknown[]) => step(contextOf(transition), named(after, values)),
  })
  /** Outside of the resolves: waits for those that the step names. */
  const run = async <T>({ after, step }: ResolveAfter<T>, transition: Transition): Promise<T> => {
    const values = await Promise.all(after.map(token => transition.injector().getAsync(token)))
    return step(contextOf(transition), named(after, values))
  }

  const modules = `$modules of ${name}`
  const load = { after: [], step: ({ service }: StateContext) => module && service('tavrikLazyLoad').load(module) }
  // What every state has to know lies in no lazy module, so only the state's own resolves wait for those.
  const own = Object.entries({ ...resolve, ...standard }).map(([token, step]) =>
    resolved(token, asLater(step), token in standard ? [] : [modules]),
  )
  const redirect = isStep(redirectTo) ? asLater(redirectTo) : redirectTo && { after: [], step: () => redirectTo }
  const { after = [], step: getTitle } = title ? asLater(title) : {}
  const showTitle: ResolveAfter<void> = {
    after,
    step: (...given) => getTitle && injector.get('TavrikTitleService').setTitle(() => getTitle(...given)),
  }
  const declaration: StateDeclaration = {
    name,
    url,
    params: params as StateDeclaration['params'],
    resolve: [resolved(modules, load), ...own, ...(view ? [resolved('view', view)] : [])] as never,
    redirectTo: redirect && (transition => run(redirect, transition) as never),
    lazyLoad:
      later &&
      (async transition => {
        const states = await later(contextOf(transition))
        return registerStates(transition.router, injector, { states, elements, resolves: standard }) as never
      }),
  }
  /** When everything is resolved. */
  const runNow = <T>({ after, step }: ResolveAfter<T>, transition: Transition): T =>
    step(
      contextOf(transition),
      named(
        after,
        after.map(token => transition.injector().get(token)),
      ),
    )
  let entered: Stop | Promise<Stop | undefined> | undefined
  return {
    declaration,
    enter(transition: Transition): void {
      runNow(showTitle, transition)
      entered = onEnter && runNow(asLater(onEnter), transition)
    },
    exit(): void {
      if (title) injector.get('TavrikTitleService').setTitle()
      if (entered instanceof Promise) void entered.then(leave => leave?.())
      else entered?.()
      entered = undefined
    },
  }
}

const isStep = (
  thing: NamedState['redirectTo'],
): thing is Exclude<NamedState['redirectTo'], string | { state: string } | undefined> =>
  typeof thing === 'function' || (typeof thing === 'object' && 'step' in thing)

const named = (names: readonly string[], values: readonly unknown[]) =>
  Object.fromEntries(names.map((name, index) => [name, values[index]]))
