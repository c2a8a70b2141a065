/**
 * `TavrikUserTagsService`: the user's own tags, seen by nobody else, and which entries bear them.
 * Loads them once; later changes come from the store. A render that asks is run again when the answer changes.
 */
import { sortBy } from 'es-toolkit'
import { type Needs, type Observable, ObservableValue, Scope, type Stop } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { TagAssignment, UserTag } from '#contract/tags'

export interface UserTagsSettings {
  enabled: boolean
  /** Several named tags. Else there is one, which is on or off. */
  multiple: boolean
}
const defaultSettings: UserTagsSettings = { enabled: true, multiple: false }

export interface UserTagsService {
  tags$: Observable<readonly UserTag[]>
  tagAssignments$: Observable<readonly TagAssignment[]>
  settings$: Observable<UserTagsSettings>
  onTagsChanged(listener: () => void): Stop
  onTagAssignmentsChanged(listener: () => void): Stop
  getSettings(): UserTagsSettings
  updateSettings(settings: UserTagsSettings): Promise<unknown>
  isEnabled(): boolean
  /** In the user's own order. */
  getTags(): readonly UserTag[]
  getTagsForListEntry(entry: Pick<ListEntry, 'listId' | 'id'> | null | undefined): readonly UserTag[]
  /** The one that is on or off. Everybody has it. */
  getSingleModeTag(): UserTag | undefined
  /** Takes all tags from an entry that has any, else gives it the single one. An entry that is not stored yet has none. */
  toggleSingleModeTag(entry: Pick<ListEntry, 'listId' | 'id'>): Promise<unknown>
  getIconForAssignedTag(): string
  getIconForUnassignedTag(): string
}

declare module '#client/core' {
  interface Services {
    TavrikUserTagsService: UserTagsService
  }
}

const inOrder = (tags: readonly UserTag[]): UserTag[] =>
  sortBy(tags, [({ sortOrder = Number.POSITIVE_INFINITY }) => sortOrder, ({ id = Number.POSITIVE_INFINITY }) => id])
const keyOf = (listId: number, entryId: number | undefined) => `${listId} ${entryId}`
const noTags: readonly UserTag[] = []

export function makeUserTagsService(needed: Needs<'TavrikStore' | 'AuthenticationService'>): UserTagsService {
  const { TavrikStore, AuthenticationService } = needed
  const scope = new Scope('user tags')
  const tagRecords = TavrikStore.userTags()
  const assignmentRecords = TavrikStore.userTagAssignments()
  const tags$ = ObservableValue<readonly UserTag[]>([])
  const tagAssignments$ = ObservableValue<readonly TagAssignment[]>([])
  scope.own(tagRecords.subscribe(tags => tags$.setValue(tags)))
  scope.own(assignmentRecords.subscribe(assignments => tagAssignments$.setValue(assignments)))
  Promise.all([tagRecords.load(), assignmentRecords.load()]).then(
    ([tags, assignments]) => {
      tags$.setValue(tags)
      tagAssignments$.setValue(assignments)
    },
    // Whatever the store tells later fills them.
    () => {},
  )

  const settings$ = scope.ComputedObservableValue((): UserTagsSettings => {
    const stored = AuthenticationService.getUserSettings().userTagsSettings as Partial<UserTagsSettings> | null
    return { ...defaultSettings, ...stored }
  })
  const sortedTags$ = scope.ComputedObservableValue([tags$], inOrder)
  const tagsByEntry$ = scope.ComputedObservableValue([sortedTags$, tagAssignments$], (tags, assignments) => {
    const wanted = assignments.filter(({ tagIds }) => tagIds.length)
    return new Map(
      wanted.map(({ listId, listEntryId, tagIds }) => [
        keyOf(listId, listEntryId),
        tags.filter(({ id }) => id !== undefined && tagIds.includes(id)),
      ]),
    )
  })
  const getTagsForListEntry: UserTagsService['getTagsForListEntry'] = entry =>
    (entry?.id !== undefined && tagsByEntry$.getValue().get(keyOf(entry.listId, entry.id))) || noTags
  const getSingleModeTag = () => tags$.getValue().find(({ isPrimary }) => isPrimary)

  return {
    tags$: tags$.readOnly(),
    tagAssignments$: tagAssignments$.readOnly(),
    settings$,
    onTagsChanged: listener => tags$.onChange(() => listener()),
    onTagAssignmentsChanged: listener => tagAssignments$.onChange(() => listener()),
    getSettings: () => settings$.getValue(),
    updateSettings: userTagsSettings =>
      AuthenticationService.updateUserSettings({ userTagsSettings: { ...userTagsSettings } }),
    isEnabled: () => settings$.getValue().enabled,
    getTags: () => sortedTags$.getValue(),
    getTagsForListEntry,
    getSingleModeTag,
    async toggleSingleModeTag({ listId, id: listEntryId }) {
      if (listEntryId === undefined) return
      const present = getTagsForListEntry({ listId, id: listEntryId })
      const change = present.length ? assignmentRecords.remove : assignmentRecords.assign
      const tagIds = (present.length ? present : [getSingleModeTag()]).flatMap(tag => tag?.id ?? [])
      await Promise.all(tagIds.map(tagId => TavrikStore.dispatch(change({ listId, listEntryId, tagId }) as never)))
    },
    getIconForAssignedTag: () => 'ti ti-favorites',
    getIconForUnassignedTag: () => 'ti ti-favorites-o',
  }
}
