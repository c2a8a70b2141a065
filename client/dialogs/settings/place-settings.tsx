/** Name, folder and icon of a list or a workspace. Each is saved by itself. */
import { type Observable, type Scope, text } from '#client/core'
import { pathOfWorkspace } from '#client/lists'
import {
  DialogContent,
  type DialogHandle,
  DialogHeader,
  List,
  ListRow,
  ListSection,
  ResourceIconSettings,
  SavedTextRow,
} from '#client/ui'
import type { List as ListRecord, Workspace } from '#contract/lists'
import { PlaceRow } from '../place-row'

interface Settings<Place> {
  /** Nothing once it is archived, or no longer shared: the dialog goes with it. */
  place$: Observable<Place | undefined>
  resourceType: 'list' | 'workspace'
  describe(place: Place): {
    title: string
    archiveTitle: string
    folderId: number | null
    canUpdate: boolean
    canMove: boolean
    canArchive: boolean
  }
  rename(place: Place, name: string): Promise<unknown>
  move(place: Place): unknown
  archive(place: Place): unknown
}

/** In milliseconds. What is moved is missing for a moment. */
const grace = 300

export function placeSettings<Place extends ListRecord | Workspace>(
  scope: Scope,
  $dialog: DialogHandle,
  settings: Settings<Place>,
) {
  const { place$, resourceType, describe, rename, move, archive } = settings
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  let last: Place | undefined
  scope.own(place$.stream(place => place || scope.after(grace, () => place$.getValue() || $dialog.cancel())))

  return () => {
    last = place$.getValue() ?? last
    const place = last
    if (!place) return null
    const { title, archiveTitle, folderId, canUpdate, canMove, canArchive } = describe(place)
    const known = allWorkspacesById$.getValue()
    return (
      <>
        <DialogHeader title={title} />
        <DialogContent>
          <List>
            <ListSection>
              {canUpdate ? (
                <SavedTextRow
                  label={text('PLACES.NAME')}
                  value={place.name}
                  check={typed => (typed.trim() ? undefined : text('PLACES.NAME_MISSING'))}
                  onSave={name => rename(place, name)}
                />
              ) : (
                <PlaceRow title={text('PLACES.NAME')} place={place.name} />
              )}
              <PlaceRow
                title={text('CREATE.FOLDER')}
                place={pathOfWorkspace(known[folderId ?? Number.NaN], known) || text('PLACES.TOP_LEVEL')}
                {...(canMove && { opens: 'page', onPress: () => move(place) })}
              />
            </ListSection>
            {canUpdate && <ResourceIconSettings resource={place} resourceType={resourceType} />}
            {canArchive && (
              <ListSection>
                <ListRow kind="destructive" icon="archive" title={archiveTitle} onPress={() => archive(place)} />
              </ListSection>
            )}
          </List>
        </DialogContent>
      </>
    )
  }
}
