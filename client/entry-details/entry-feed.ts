import type { FunctionComponent } from 'preact'
import type { Observable } from '#client/core'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

/** What is said and done about an entry: comments, changes, and the line to write in. */
export interface EntryFeedProps {
  list$: Observable<List>
  listEntry$: Observable<ListEntry>
  replyToActivity: Activity | null
  scrollDownInitially: boolean
}

declare module '#client/shell' {
  interface Elements {
    /** Without it the details have no feed. */
    'tavrik-entry-feed': () => Promise<FunctionComponent<EntryFeedProps>>
  }
}
