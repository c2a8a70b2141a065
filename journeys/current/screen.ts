/** A real store, and the page's side of an open list without its drawing. */
import { onTestFinished } from 'vitest'
import { ObservableValue, peek, Scope, TavrikChangeCallbackMixin } from '#client/core'
import type { StoreRequest } from '#contract/store'
import { compileOrder } from '#shared/sorting/entry-order'
import { openElements } from '../../client/lists/open-elements'
import { openEntries } from '../../client/lists/open-entries'
import type { TavrikStore } from '../../client/store'
import type { ApplicationEvent } from '../../client/store/application-events'
import { type MakeAccessors, makeBlocks, makeLoads } from '../../client/store/building-blocks'
import { makeStoreEvents } from '../../client/store/events'
import { joinAccessors } from '../../client/store/join-accessors'
import { makeAutoSynchronizationLogic } from '../../client/store/resync/auto-synchronization'
import { openStore } from '../../sdk/sync/testing'

/**
 * With `eager` the modules are loaded along with this one, so their makers are at hand without
 * waiting. Another `*.accessors.ts` below the store's folder joins in without a change here.
 */
const makers = Object.values(
  import.meta.glob<MakeAccessors>('../../client/store/**/*.accessors.ts', { eager: true, import: 'default' }),
)

/** As between two threads: later, in order, and as a copy. */
const pass = <T>(message: T) => new Promise<T>(resolve => setImmediate(resolve, structuredClone(message)))

/**
 * Joins a store and the page's accessors within one process. Requests go through `ask` to the
 * store and events come back through `handleEvent`. Both cross `pass`, so neither side can lean on
 * an object that it shares with the other.
 */
export async function openPage(options: Omit<Parameters<typeof openStore>[0], 'onEvent'>) {
  // `ask` is hoisted and can be handed over here, but it must not be called before `store` has its
  // value.
  const loads = makeLoads(ask, 'page')
  const events = makeStoreEvents(loads.drop)
  const store = await openStore({ ...options, onEvent: event => void pass(event).then(events.handleEvent) })
  onTestFinished(store.end)

  // Whatever isn't a `loadRequest` is run as a command, and a command gets no resource and no
  // identifiers.
  async function ask(request: StoreRequest): Promise<unknown> {
    const {
      type,
      resource,
      function: name,
      identifiers,
      params,
    } = (await pass(request)) as unknown as Record<string, never>
    return pass(
      await (type === 'loadRequest'
        ? store.load(resource as never, name as never, identifiers as never, params)
        : store.command(name as never, params as never)),
    )
  }
  const blocks = makeBlocks({ ask }, events, loads)
  const TavrikStore = { ...events.readers, ...joinAccessors(makers.map(make => make(blocks))) } as TavrikStore
  const bus = TavrikChangeCallbackMixin<ApplicationEvent>()
  events.onApplicationEvent(bus.triggerChange)
  const on = (wanted: string, listener: (value: unknown) => void) =>
    bus.onChange(([name, value]) => name === wanted && listener(value))
  // `as never` switches off the type check, so the compiler won't tell when this logic needs
  // something more.
  const keepCurrent = makeAutoSynchronizationLogic({
    TavrikStore,
    ApplicationEventBus: { on },
    mobileAppIsPaused$: ObservableValue(false),
    PageScope: new Scope('page'),
  } as never)

  /** In the steps of the list's screen. */
  async function openList(listId: number) {
    // The scope ends with `close()` or with the test, and after a `close()` it is ended a second
    // time.
    const scope = new Scope('list')
    onTestFinished(() => scope.end())
    // The elements are loaded first because `openElements` starts from them.
    const initial = await TavrikStore.elements({ listId }).load()
    await TavrikStore.listViews({ listId }).loadPreferred({})
    const elements$ = openElements(scope, TavrikStore, listId, initial)
    // No order is asked for and each entry is wanted, so the page leaves out nothing by a filter.
    const question = { orderBy: null, order: compileOrder(null, { listElements: [] }), isWanted: () => true }
    const { entries$, loading } = openEntries(scope, TavrikStore, listId, ObservableValue(question))
    scope.own(keepCurrent({ list: { id: listId } }))
    return {
      close: () => scope.end(),
      isShown: () => peek(loading.state$).at === 'loaded',
      // This has the shape that `expectAsOnServer` compares with, and `peek` gives the state of
      // the moment, so callers poll.
      read: () => ({
        entries: peek(entries$).map(({ displayString }) => displayString),
        fields: peek(elements$).map(({ name }) => name),
      }),
    }
  }
  return { store, openList }
}
