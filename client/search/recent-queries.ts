import { uniqBy } from 'es-toolkit'
import { type Needs, type Observable, peek } from '#client/core'

export interface RecentQuery {
  readonly value: string
  readonly created_at: string
}

/** The searches that were of use, on every device of the person. Guests have none. */
export interface RecentGlobalSearchQueriesService {
  recentGlobalSearchQueries$: Observable<readonly RecentQuery[]>
  saveRecentGlobalSearchQuery(query: { value: string }): Promise<unknown>
  deleteRecentGlobalSearchQuery(query: { value: string }): Promise<unknown>
  deleteAllRecentGlobalSearchQueries(): Promise<unknown>
}

declare module '#client/core' {
  interface Services {
    RecentGlobalSearchQueriesService: RecentGlobalSearchQueriesService
  }
}

const maxQueries = 10
const lower = ({ value }: Pick<RecentQuery, 'value'>) => value.toLowerCase()

export function makeRecentGlobalSearchQueriesService({
  AuthenticationService,
  PageScope,
}: Needs<'AuthenticationService' | 'PageScope'>): RecentGlobalSearchQueriesService {
  const { userSettings$, isGuest, updateUserSettings } = AuthenticationService
  const recent$ = PageScope.ComputedObservableValue(() => userSettings$.getValue().recentGlobalSearchQueries ?? [])
  const write = (recentGlobalSearchQueries: readonly RecentQuery[]) =>
    updateUserSettings({ recentGlobalSearchQueries }, { failSilently: true, addToUndoStack: false }).catch(() => null)
  return {
    recentGlobalSearchQueries$: recent$,
    async saveRecentGlobalSearchQuery({ value }) {
      const [newest] = peek(recent$)
      if (isGuest() || (newest && lower(newest) === value.toLowerCase())) return null
      const all = [{ value, created_at: new Date().toISOString() }, ...peek(recent$)]
      return write(uniqBy(all, lower).slice(0, maxQueries))
    },
    deleteRecentGlobalSearchQuery: ({ value }) => write(peek(recent$).filter(query => query.value !== value)),
    deleteAllRecentGlobalSearchQueries: () => write([]),
  }
}

/** Those that go on from what is typed. */
export const suggestQueries = (recent: readonly RecentQuery[], query: string): RecentQuery[] =>
  recent.filter(each => lower(each).includes(query.toLowerCase()) && lower(each) !== query.toLowerCase())
