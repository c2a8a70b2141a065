import { orderBy } from 'es-toolkit'
import { peek, text } from '#client/core'
import { pathOfWorkspace } from '#client/lists'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Empty,
  ListRow,
  ListSection,
  Loaded,
  load,
  ResourceIcon,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

type Archived =
  { kind: 'list'; record: List; folderId: number } | { kind: 'workspace'; record: Workspace; folderId: number | null }

/** What was archived in a workspace, and can be restored by this person. Without one: everywhere. */
export const WorkspaceArchiveDialog = defineDialog<{ workspace?: Workspace }>(
  'WorkspaceArchiveDialog',
  { size: 'medium', isForm: false },
  ({ workspace$ }, scope) => {
    const [store, cache] = [scope.service('TavrikStore'), scope.service('WorkspacesAndListsLiveCache')]
    const [lists, workspaces] = [scope.service('ListActionsService'), scope.service('WorkspaceActionsService')]
    const within = peek(workspace$)

    const archive = load(scope, [store.isOnline$], async isOnline => {
      if (!isOnline) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
      const [ofLists, ofWorkspaces] = await Promise.all([
        scope.service('ListModelService').getDeprecatedLists(),
        store.workspaces().loadDeprecated(),
      ])
      const all = [
        ...ofLists.map((record): Archived => ({ kind: 'list', record, folderId: record.workspaceId })),
        ...ofWorkspaces.map((record): Archived => ({ kind: 'workspace', record, folderId: record.parentWorkspaceId })),
      ]
      return orderBy(
        all.filter(({ folderId }) => !within || folderId === within.id),
        [({ record }) => record.deprecated_at],
        ['desc'],
      )
    })
    // What comes back may bring into reach what was archived in it before.
    scope.own(cache.onChange(archive.reload))

    const restore = ({ kind, record }: Archived) =>
      kind === 'list' ? lists.restoreList(record) : workspaces.restoreWorkspace(record)

    function drawRow(archived: Archived) {
      const { kind, record, folderId } = archived
      const [known, { name }] = [cache.allWorkspacesById$.getValue(), record]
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
      <>
        <DialogHeader title={within ? text('PLACE_ARCHIVE.OF', { name: within.name }) : text('PLACE_ARCHIVE.TITLE')} />
        <DialogContent>
          <Loaded
            of={archive}
            empty={
              <Empty icon="archive" title={text('PLACE_ARCHIVE.EMPTY.TITLE')} text={text('PLACE_ARCHIVE.EMPTY.TEXT')} />
            }
          >
            {all => <ListSection>{all.map(drawRow)}</ListSection>}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceArchiveDialog: typeof WorkspaceArchiveDialog
  }
}
