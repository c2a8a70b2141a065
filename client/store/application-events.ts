/** Changes of the data as events for the whole page. Which ones there are, and what they carry, is a table. */
import type { ApplicationEventName, ApplicationEvents } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { ChangedRecords, OutOfSight, ResourceChanged } from '#contract/store'
import type { User } from '#contract/users'

type ByUser<Records> = [records: Records, user: User | undefined]

declare module '#client/core' {
  interface ApplicationEvents {
    'tavrik-collection-listentries-added': ByUser<readonly ListEntry[]>
    'tavrik-collection-listentries-changed': ByUser<readonly ListEntry[]>
    'tavrik-collection-listentries-removed': ByUser<readonly ListEntry[]>
    'tavrik-collection-listentries-deleted': ByUser<readonly ListEntry[]>
    'tavrik-list-elements-added': ByUser<readonly ListElement[]>
    'tavrik-list-elements-changed': ByUser<readonly ListElement[]>
    'tavrik-list-elements-removed': ByUser<readonly ListElement[]>
    'tavrik-list-added': [{ list: List; user: User | undefined }]
    'tavrik-list-changed': [{ list: List; user: User | undefined }]
    'tavrik-list-removed': [{ list: List; user: User | undefined }]
    'tavrik-workspace-added': [Workspace]
    'tavrik-workspace-changed': [Workspace]
    'tavrik-workspace-removed': [Workspace]
    /** Absent: too much changed to name it. */
    'tavrik-workspaces-with-lists-changed': [readonly Workspace[] | undefined]
    'tavrik-user-changed': [User]
    'tavrik-user-logged-out': []
    'tavrik-entries-might-be-outdated': [{ listId: number }]
    'tavrik-entries-out-of-sight': [OutOfSight]
    /** Somebody else, or an automation, has taken it from the sight of its author right after they made it. */
    'tavrik-new-entry-taken': [{ title: string }]
    'tavrik-elements-might-be-outdated': [{ listId: number }]
    'tavrik-recurrence-rules-might-be-outdated': [{ listId: number }]
    'tavrik-organization-changed': [organizationId: number]
  }
}

export type ApplicationEvent = {
  [Name in ApplicationEventName]: readonly [Name, ...ApplicationEvents[Name]]
}[ApplicationEventName]
type Row = (
  changes: ChangedRecords,
  identifiers: { listId?: number; id?: number },
) => (readonly [name: string, ...values: unknown[]])[]

const isThere = (value: unknown) => (Array.isArray(value) ? value.length > 0 : value !== undefined && value !== null)

/** An event for each thing that happened, named after it. */
const each =
  (
    name: string,
    carried: (records: unknown, user: unknown) => unknown[],
    kinds: readonly (keyof ChangedRecords)[] = ['added', 'changed', 'removed'],
  ): Row =>
  changes =>
    kinds
      .filter(kind => isThere(changes[kind]))
      .map(kind => [`${name}-${kind}`, ...carried(changes[kind], changes.user)])

const withUser = (records: unknown, user: unknown) => [records, user]
const alone = (records: unknown) => [records]

const rows: Readonly<Record<string, Row>> = {
  LIST_ENTRIES: each('tavrik-collection-listentries', withUser, ['added', 'changed', 'removed', 'deleted']),
  LIST_ELEMENTS: each('tavrik-list-elements', withUser),
  LIST: each('tavrik-list', (list, user) => [{ list, user }]),
  ACTIVITIES: each('tavrik-activities', alone),
  ACTIVITIES_PER_WORKSPACE: each('tavrik-activities', alone),
  VIEWS: each('tavrik-list-views', alone),
  WORKSPACE: each('tavrik-workspace', alone),
  WORKSPACES_WITH_LISTS: ({ changed }) => [['tavrik-workspaces-with-lists-changed', changed]],
  RECURRENCE_RULES: ({ added, changed, removed }, { listId }) =>
    [added, changed, removed].some(isThere) ? [['tavrik-recurrence-rules-might-be-outdated', { listId }]] : [],
  USER: ({ changed }) => (isThere(changed) ? [['tavrik-user-changed', changed]] : []),
  ORGANIZATION: (_, { id }) => (id === undefined ? [] : [['tavrik-organization-changed', id]]),
}

export const applicationEventsOf = ({
  resource,
  identifiers,
  changes,
}: Omit<ResourceChanged, 'name'>): ApplicationEvent[] =>
  (rows[resource]?.(changes, identifiers) ?? []) as unknown as ApplicationEvent[]
