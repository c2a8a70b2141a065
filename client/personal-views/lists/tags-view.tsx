/** The entries that the user has marked, in all lists. Nobody else sees these marks. */
import { isEqual, uniq } from 'es-toolkit'
import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { loadUserTags, tavrikUserTagsFilterByTagId$, UserTagsFilter } from '#client/lists/tags'
import { Button, Empty, type MenuItems, Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { TagAssignment } from '#contract/tags'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { EntryRows } from '../entries/entry-rows'
import { type FieldsOfList, openGroupedEntries } from '../entries/grouped-entries'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame } from '../frame/view-frame'
import { entryExport } from '../pdf/entry-export'
import { NewEntryLine } from './new-entry-line'
import { drawNothing } from './nothing-due'

const maxRecent = 5

export const TagsView = component<PersonalViewProps>('tavrikUserTagsView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { view, settings$, saveSettings } = frame
  const urls = scope.service('TavrikUrlService')
  const appConfig = scope.service('appConfig')
  const { getUserSettings, updateUserSettings } = scope.service('AuthenticationService')
  const { lists$, workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  document.body.classList.add('tavrik-is-on-user-tags-view')
  scope.own(() => document.body.classList.remove('tavrik-is-on-user-tags-view'))

  const asked = Number(peek(urls.state$).params.filterByTagId ?? Number.NaN)
  tavrikUserTagsFilterByTagId$.setValue(Number.isInteger(asked) ? asked : undefined)
  scope.own(
    tavrikUserTagsFilterByTagId$.onChange(id => {
      void urls.goToState({ name: '.', params: { filterByTagId: id ?? null }, options: { location: 'replace' } })
    }),
  )
  scope.own(() => tavrikUserTagsFilterByTagId$.setValue(undefined))

  const assignments$ = ObservableValue<readonly TagAssignment[] | null>(null)
  const tags = loadUserTags(scope)
  tags.then(
    ({ tagAssignments$ }) => {
      if (!scope.isEnded) scope.own(tagAssignments$.stream(assignments => assignments$.setValue(assignments)))
    },
    // The loader has said so.
    () => assignments$.setValue([]),
  )
  const listIds$ = scope.DistinctObservableValue(() =>
    uniq((assignments$.getValue() ?? []).flatMap(({ listId, tagIds }) => (tagIds.length ? listId : []))).sort(),
  )
  const tagged$ = scope.ComputedObservableValue((): readonly List[] =>
    lists$.getValue().filter(({ id, isBuilding }) => !isBuilding && listIds$.getValue().includes(id)),
  )

  function getFilterTree({ list, listElements }: FieldsOfList) {
    const tagId = tavrikUserTagsFilterByTagId$.getValue()
    const filterBuilder = makeFilterTreeBuilder({ listElements })
    const isTagged: FilterTerm =
      tagId === undefined
        ? { type: 'userTags', modus: 'isEmpty', negated: true }
        : { type: 'userTags', modus: 'contains', tagIds: [tagId] }
    const terms = appConfig.getInContext('additionalFilterTerms', { view, list, listElements, filterBuilder }) ?? []
    return frame.buildFilterTree([isTagged, ...terms], listElements)
  }
  const entries = openGroupedEntries(scope, {
    lists$: tagged$,
    isReady$: scope.ComputedObservableValue(() => frame.isReady$.getValue() && assignments$.getValue() !== null),
    getFilterTree,
    userTagAssignments$: scope.ComputedObservableValue(() => assignments$.getValue() ?? []),
  })

  // ---- New entries
  const marks = scope.service('EntryMarksService')
  async function mark(created: readonly ListEntry[]): Promise<void> {
    const tagId = peek(tavrikUserTagsFilterByTagId$) ?? (await tags).getSingleModeTag()?.id
    if (tagId !== undefined) for (const entry of created) marks.mark(entry, tagId)
  }
  const getRecentIds = () => (settings$.getValue().recentListIds ?? []) as readonly number[]
  function rememberList(id: number): void {
    const recentListIds = uniq([id, ...getRecentIds()]).slice(0, maxRecent)
    if (!isEqual(recentListIds, getRecentIds())) saveSettings({ recentListIds })
  }

  const exporting = entryExport(scope, frame, entries)
  const dialogs = scope.service('TavrikUiDialogService')
  const menu = (): MenuItems => [
    {
      title: text('USER_TAGS_CONTROL.HEADING'),
      icon: 'star',
      hasMore: true,
      onPress: () => void dialogs.show('UserTagsSettingsDialog').catch(ignoreCancel),
    },
    'line',
    ...exporting.items(),
  ]
  const lead = () => (
    <>
      {!getUserSettings().userTagsInfoDismissed && (
        <Notice
          action={
            <Button size="s" onPress={() => void updateUserSettings({ userTagsInfoDismissed: true })}>
              {text('PERSONAL_VIEWS.GOT_IT')}
            </Button>
          }
        >
          {text('PERSONAL_VIEWS.TAGS_INFO')}
        </Notice>
      )}
      <NewEntryLine
        {...{ entries, getRecentIds, workspaces$ }}
        getFilterTree={({ listElements }) => frame.buildFilterTree([], listElements)}
        onListSelected={rememberList}
        onCreated={created => void mark(created)}
      />
    </>
  )
  return () => (
    <ViewFrame frame={frame} tabs={<UserTagsFilter />} menu={menu} hasSources={false}>
      <EntryRows
        entries={entries}
        label={view.name}
        showsList
        lead={lead()}
        drawEmpty={() =>
          drawNothing(
            frame,
            <Empty icon="star" title={text('PERSONAL_VIEWS.NOTHING_TAGGED')} text={text('PERSONAL_VIEWS.TAGS_INFO')} />,
          )
        }
      />
    </ViewFrame>
  )
})
