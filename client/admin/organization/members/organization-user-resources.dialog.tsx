import { sortBy } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Empty, NothingFound, SearchField } from '#client/ui'
import type { Member } from '#contract/organizations'
import { findRole } from '#shared/people/roles'
import type { AdministeredOrganization } from '../administer'
import { findAccessesOfUser } from '../places/open-folders'
import { PlaceRows } from '../places/place-rows'

/** Where somebody works, and with which role. */
export const OrganizationUserResourcesDialog = defineDialog<AdministeredOrganization & { user: Member }>(
  'OrganizationUserResourcesDialog',
  { isForm: false, size: 'large' },
  ({ user$, organization$, resources$ }, scope, $dialog) => {
    const { resolveWorkspacesAndListsForUser } = scope.service('TavrikOrganizationService')
    const query$ = ObservableValue('')
    const roleTitle = ({ roleId }: { roleId?: string }) => {
      const role = findRole(roleId)
      return role ? text(role.translateId) : undefined
    }
    const reached$ = scope.ComputedObservableValue(() => {
      const { groups, workspaces, lists } = resources$.getValue()
      return resolveWorkspacesAndListsForUser({
        userId: peek(user$).id,
        groups,
        accesses: findAccessesOfUser(peek(user$).id, resources$.getValue()),
        workspaces,
        lists: lists.map(list => ({ ...list, visibility: list.visibility ?? 1 })),
      })
    })
    const strength = (place: object) =>
      findRole((place as { roleId?: string }).roleId)?.sortOrder ?? Number.POSITIVE_INFINITY
    const nameOf = ({ name }: { name: string }) => name.toLowerCase()
    return () => {
      const wanted = query$.getValue().trim().toLowerCase()
      const matches = ({ name }: { name: string }) => name.toLowerCase().includes(wanted)
      const { workspaces, lists } = reached$.getValue()
      const found = {
        workspaces: sortBy(workspaces.filter(matches), [strength, nameOf]),
        lists: sortBy(lists.filter(matches), [strength, nameOf]),
      }
      const isEmpty = !found.workspaces.length && !found.lists.length
      return (
        <>
          <DialogHeader title={peek(user$).fullname} />
          <DialogContent>
            {workspaces.length + lists.length > 5 && (
              <div class="tavrik-administration__tools">
                <SearchField value$={query$} placeholder={text('ADMINISTRATION.SEARCH_PLACES')} />
              </div>
            )}
            {isEmpty &&
              (wanted ? (
                <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />
              ) : (
                <Empty icon="folders" title={text('ADMINISTRATION.REACHES_NOTHING')} />
              ))}
            <PlaceRows
              {...found}
              describe={roleTitle}
              given={{ organization$, resources$ }}
              containerKey={$dialog.containerKey}
            />
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationUserResourcesDialog: typeof OrganizationUserResourcesDialog
  }
}
