/**
 * `TavrikRecentListEntriesService`: the entries that the user opened last, newest first. Their names lie in the user's
 * settings, so every device knows them; what they hold is loaded once and then followed.
 */
import { groupBy, isEqual, uniqBy } from 'es-toolkit'
import { carryOut, type Needs, type Observable, ObservableValue, peek } from '#client/core'
import type { ListEntry } from '#contract/entries'

interface EntryPlace {
  listId: number
  uuid: string
}
/** Without the entry while it is on its way. */
interface RecentPlace extends EntryPlace {
  entry?: ListEntry
}
export interface TavrikRecentListEntriesService {
  /** The same with those that are on their way, so that a screen can keep their room. */
  recentPlaces$: Observable<readonly RecentPlace[]>
  /** Without those that are archived, or that can't be read. */
  recentListEntries$: Observable<readonly ListEntry[]>
  setMostRecentListEntry(entry: EntryPlace): Promise<unknown>
  deleteRecentListEntryByUuid(entry: EntryPlace): Promise<unknown>
  clearRecentListEntries(): Promise<unknown>
}

declare module '#client/core' {
  interface Services {
    TavrikRecentListEntriesService: TavrikRecentListEntriesService
  }
}

const maxRecentEntries = 5
const keyOf = ({ listId, uuid }: EntryPlace) => `${listId} ${uuid}`

export const recentEntriesNeeds = ['AuthenticationService', 'TavrikStore', 'ApplicationEventBus', 'PageScope'] as const

export function makeRecentEntriesService({
  AuthenticationService,
  TavrikStore,
  ApplicationEventBus,
  PageScope,
}: Needs<(typeof recentEntriesNeeds)[number]>): TavrikRecentListEntriesService {
  const recent$ = PageScope.DistinctObservableValue(
    (): readonly EntryPlace[] => AuthenticationService.getUserSettings().recentListEntries ?? [],
  )
  const cached$ = ObservableValue<ReadonlyMap<string, ListEntry>>(new Map())
  /** Asked for once, whatever came of it. */
  const answered$ = ObservableValue<ReadonlySet<string>>(new Set())
  /** They go from the settings with the next change of these. */
  const missing = new Set<string>()

  const cache = (entries: readonly ListEntry[]) =>
    entries.length &&
    cached$.setValue(new Map([...peek(cached$), ...entries.map(entry => [keyOf(entry), entry] as const)]))
  async function loadMissing(recent: readonly EntryPlace[]): Promise<void> {
    const wanted = recent.filter(place => !peek(cached$).has(keyOf(place)) && !missing.has(keyOf(place)))
    const lists = Object.values(groupBy(wanted, ({ listId }) => listId))
    const answers = await Promise.allSettled(
      lists.map(places =>
        TavrikStore.entries({ listId: (places[0] as EntryPlace).listId }).loadViaUUID({
          uuids: places.map(({ uuid }) => uuid),
        }),
      ),
    )
    cache(answers.flatMap(answer => (answer.status === 'fulfilled' ? answer.value : [])))
    // Without an answer nobody knows whether they are gone.
    const answered = lists.filter((_, index) => answers[index]?.status === 'fulfilled').flat()
    for (const place of answered) if (!peek(cached$).has(keyOf(place))) missing.add(keyOf(place))
    answered$.setValue(new Set([...peek(answered$), ...wanted.map(keyOf)]))
  }
  PageScope.own(recent$.stream(recent => void loadMissing(recent)))

  const takeKnown = (entries: readonly ListEntry[]) => cache(entries.filter(entry => peek(cached$).has(keyOf(entry))))
  PageScope.own(ApplicationEventBus.on('tavrik-collection-listentries-added', takeKnown))
  PageScope.own(ApplicationEventBus.on('tavrik-collection-listentries-changed', takeKnown))
  PageScope.own(
    ApplicationEventBus.on('tavrik-collection-listentries-removed', entries => {
      const left = new Map(peek(cached$))
      for (const entry of entries) if (left.delete(keyOf(entry))) missing.add(keyOf(entry))
      if (left.size < peek(cached$).size) cached$.setValue(left)
    }),
  )
  PageScope.own(
    ApplicationEventBus.on('tavrik-list-removed', ({ list }) => {
      carryOut(save(peek(recent$).filter(({ listId }) => listId !== list.id)))
    }),
  )

  async function save(recent: readonly EntryPlace[]): Promise<unknown> {
    const recentListEntries = recent.filter(place => !missing.has(keyOf(place))).slice(0, maxRecentEntries)
    missing.clear()
    if (AuthenticationService.isGuest() || isEqual(recentListEntries, peek(recent$))) return null
    // It is nobody's work: neither a waiting change to be told of, nor something to take back.
    return AuthenticationService.updateUserSettings(
      { recentListEntries },
      { failSilently: true, addToUndoStack: false },
    )
  }

  const recentPlaces$ = PageScope.ComputedObservableValue((): readonly RecentPlace[] => {
    const cached = cached$.getValue()
    const answered = answered$.getValue()
    return recent$.getValue().flatMap(place => {
      const entry = cached.get(keyOf(place))
      if (entry) return entry.deprecated_at ? [] : [{ ...place, entry }]
      return answered.has(keyOf(place)) ? [] : [place]
    })
  })

  return {
    recentPlaces$,
    recentListEntries$: PageScope.ComputedObservableValue(() =>
      recentPlaces$.getValue().flatMap(({ entry }) => entry ?? []),
    ),
    setMostRecentListEntry({ listId, uuid }) {
      missing.delete(keyOf({ listId, uuid }))
      return save(uniqBy([{ listId, uuid }, ...peek(recent$)], keyOf))
    },
    deleteRecentListEntryByUuid: place => save(peek(recent$).filter(each => keyOf(each) !== keyOf(place))),
    clearRecentListEntries: () => save([]),
  }
}
