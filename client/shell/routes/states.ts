/**
 * The screens that have an address. An area names its own in a file `<area>.states.ts`; names and addresses stand in
 * the contract. A name with a dot is a state inside another one, and its address continues that one's.
 *
 * A state is open to guests unless one of its resolves refuses them, as `resolvePartials.forbidIfGuest` does.
 *
 *     export default defineStates(listStates, {
 *       list: {
 *         module: 'tavrik.list',
 *         view: () => import('./list-page').then(file => file.ListPage),
 *         resolve: {
 *           list: ({ service, params }) =>
 * service('WorkspacesAndListsLiveCache').getList(findParamsOf(params.listShortId)),
 *           entries: after(['list'], ({ service }, { list }) => service('TavrikStore').entries({ listId: list.id
 * }).load()),
 *         },
 *       },
 *     })
 */
import type { ParamDeclaration, TargetState, Transition } from '@uirouter/core'
import type { FunctionComponent } from 'preact'
import type { ServiceName, Services, Stop } from '#client/core'
import type { StateName } from '#contract/define'
import type { ElementName } from '../configuration/elements'

/** What every state knows before it is entered; files `<area>.resolves.ts` add to it. */
// biome-ignore lint/suspicious/noEmptyInterface: those files fill it
export interface StandardResolves {}

export interface StateContext {
  service<Name extends ServiceName>(name: Name): Services[Name]
  // biome-ignore lint/suspicious/noExplicitAny: what the address holds is checked by who uses it
  readonly params: Readonly<Record<string, any>>
  readonly transition: Transition
  /** The state to which this belongs, which can be one around the target. */
  readonly state: string
}

// biome-ignore lint/suspicious/noExplicitAny: the state's own resolves have no common type
type Resolved<Name extends string> = { [N in Name]: N extends keyof StandardResolves ? StandardResolves[N] : any }
type Step<T> = (context: StateContext) => T
export interface ResolveAfter<T> {
  after: readonly string[]
  step: (context: StateContext, resolved: Resolved<string>) => T
}
/** For a step that needs what others resolve, of this state or one around it. All others run side by side. */
export const after = <const Name extends string, T>(
  names: readonly Name[],
  step: (context: StateContext, resolved: Resolved<Name>) => T,
): ResolveAfter<T> => ({
  after: names,
  step,
})

export interface PrefetchContext extends Pick<StateContext, 'params'> {
  store: Services['TavrikStore']
  /** This page has just opened, and has nothing yet. */
  isPageNew: boolean
}
type MaybeStop = Stop | undefined | Promise<Stop | undefined>
type Target = string | { state: string; params?: object } | TargetState | null | undefined
export interface StateScreen {
  /** Its services are there before the state is entered. */
  module?: string | readonly string[]
  /** Gets what is resolved as props. A state without one changes the address beside the view that is shown. */
  view?: () => Promise<FunctionComponent<never>>
  /**
   * Instead of `view`: the name under which another area offers it in its `….elements.ts`. While none does, the state
   * does not exist; where a step works the name out, it ends as not supported.
   */
  element?: ElementName | ResolveAfter<ElementName>
  /** For a screen that some people have in place of the usual one, which is the one that is fetched ahead. */
  otherElement?: ResolveAfter<Promise<ElementName | undefined>>
  /**
   * The states that most people go to from here. Where their files lie on the device, a page that opens here reads them
   * too.
   */
  leadsTo?: readonly StateName[]
  /**
   * Asks for what the screen begins with while its files load, and the areas for a page that opens here. Whatever fails
   * shows where it is needed.
   */
  prefetch?: (given: PrefetchContext) => Promise<unknown>
  /** Of the window. Asked again whenever what it read changes. */
  title?: Step<string> | ResolveAfter<string>
  /**
   * Instead of a screen, for a name that ends with `.**`: brings the state and all inside it, when one of them is first
   * asked for. Whoever is refused here loads nothing of them.
   */
  later?: (context: StateContext) => Promise<readonly NamedState[]>
  /** Opens when nothing else does, so it waits for nothing that could fail. */
  isLastResort?: true
  /** An account screen: it opens before the areas are there, and has only the modules that `modules.ts` names. */
  isEntrance?: true
  /** Opens with what `loading/home-files.ts` names. */
  isHome?: true
  /** For guests it opens with what `loading/form-files.ts` names. For everybody else it is like home. */
  isForm?: true
  resolve?: Readonly<Record<string, Step<unknown> | ResolveAfter<unknown>>>
  /**
   * Parameters beside those in the address, or more about those. A change of a `dynamic` one does not enter the state
   * anew.
   * Say `inherit` beside a `value`: alone, the router takes the whole description for the default.
   */
  params?: Readonly<Record<string, ParamDeclaration>>
  redirectTo?:
    | string
    | { state: string; params?: object }
    | Step<Target | Promise<Target>>
    | ResolveAfter<Target | Promise<Target>>
  /** What it returns runs when the state is left. */
  onEnter?: Step<MaybeStop> | ResolveAfter<MaybeStop>
}

export interface NamedState extends StateScreen {
  name: string
  url?: string
}

/** A state that is described and gets no screen anywhere does not exist. */
export const defineStates = <S extends { [Name in StateName]?: { url: string } }>(
  described: S,
  screens: { [Name in keyof S]?: StateScreen },
): NamedState[] =>
  Object.entries(screens as Record<string, StateScreen>).map(([name, screen]) => ({
    name,
    url: described[name as StateName]?.url,
    ...screen,
  }))

export type Resolves = Readonly<Record<string, Step<unknown> | ResolveAfter<unknown>>>
/** For every state: `export default defineResolves({ authenticatedUser: after(['isAuthenticated'], …) })` */
export const defineResolves = (resolves: Resolves): Resolves => resolves
