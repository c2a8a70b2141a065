import { orderBy } from 'es-toolkit'
import type { ComponentChildren } from 'preact'
import { anyStringMatches, component, type Observable, peek, text } from '#client/core'
import { pathOfWorkspace } from '#client/lists'
import { Button, Empty, ListRow, ListSection, Loaded, load, NothingFound, ResourceIcon } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

export type ArchivedPlace =
  { kind: 'list'; record: List; folderId: number } | { kind: 'workspace'; record: Workspace; folderId: number | null }

interface ArchivedPlacesProps {
  /** Only what lies directly in this workspace. */
  within?: Workspace
  /** Which of them are shown; without it all. */
  isShown?: (place: ArchivedPlace) => boolean
  /** A part of their names. */
  query$?: Observable<string>
  onClearQuery?: () => void
  empty?: ComponentChildren
}

/** Archived lists and workspaces that this person can bring back, the last archived first. */
export const ArchivedPlaces = component<ArchivedPlacesProps>(
  'tavrikArchivedPlaces',
  ({ within$, isShown, query$, onClearQuery, empty$ }, scope) => {
    const store = scope.service('TavrikStore')
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const lists = scope.service('ListActionsService')
    const workspaces = scope.service('WorkspaceActionsService')
    const { getWorkspaceName } = scope.service('SharedAppLogic')
    const within = peek(within$)

    const archive = load(scope, [store.isOnline$], async isOnline => {
      if (!isOnline) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
      const [ofLists, ofWorkspaces] = await Promise.all([
        scope.service('ListModelService').getDeprecatedLists(),
        store.workspaces().loadDeprecated(),
      ])
      const all = [
        ...ofLists.map((record): ArchivedPlace => ({ kind: 'list', record, folderId: record.workspaceId })),
        ...ofWorkspaces.map(
          (record): ArchivedPlace => ({
            kind: 'workspace',
            record,
            folderId: record.parentWorkspaceId,
          }),
        ),
      ]
      return orderBy(
        all.filter(place => (!within || place.folderId === within.id) && isShown(place) !== false),
        [({ record }) => record.deprecated_at],
        ['desc'],
      )
    })
    // What comes back may bring into reach what was archived in it before.
    scope.own(cache.onChange(archive.reload))

    const nameOf = (place: ArchivedPlace) =>
      place.kind === 'list' ? place.record.name : getWorkspaceName(place.record)
    const restore = ({ kind, record }: ArchivedPlace) =>
      kind === 'list' ? lists.restoreList(record) : workspaces.restoreWorkspace(record)

    function drawRow(archived: ArchivedPlace) {
      const { kind, record, folderId } = archived
      const known = cache.allWorkspacesById$.getValue()
      const name = nameOf(archived)
      const facts = [
        !within && pathOfWorkspace(known[folderId ?? Number.NaN], known),
        scope.service('FormatService').dateLocaleHumanized(record.deprecated_at),
      ]
      return (
        <ListRow
          key={record.uuid}
          left={<ResourceIcon resource={record} resourceType={kind} size="l" />}
          title={name}
          subTitle={facts.filter(Boolean).join(' · ')}
          actions={
            <>
              {kind === 'list' && (
                <Button
                  kind="quiet"
                  icon="trash"
                  label={text('PLACE_ARCHIVE.DELETE', { name })}
                  onPress={() => lists.deleteList(record).then(archive.reload)}
                />
              )}
              <Button
                aria-label={text('PLACE_ARCHIVE.RESTORE_NAMED', { name })}
                onPress={() => restore(archived).then(archive.reload)}
              >
                {text('PLACE_ARCHIVE.RESTORE')}
              </Button>
            </>
          }
        />
      )
    }
    return () => (
      <Loaded
        of={archive}
        empty={
          empty$.getValue() ?? (
            <Empty icon="archive" title={text('PLACE_ARCHIVE.EMPTY.TITLE')} text={text('PLACE_ARCHIVE.EMPTY.TEXT')} />
          )
        }
      >
        {all => {
          const wanted = (query$.getValue() ?? '').trim()
          const found = all.filter(place => anyStringMatches([nameOf(place)], wanted))
          if (!found.length) return <NothingFound search={wanted} onClear={() => onClearQuery()} />
          return <ListSection>{found.map(drawRow)}</ListSection>
        }}
      </Loaded>
    )
  },
)
