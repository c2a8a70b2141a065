import { keyBy, sortBy } from 'es-toolkit'
import { component, ignoreCancel, type Observable, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  dialogAround,
  Empty,
  ListRow,
  ListSection,
  selectDialog,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { Member, ResourceAccess } from '#contract/organizations'
import { findRole } from '#shared/people/roles'
import type { AdministeredOrganization } from '../administer'
import { Rows } from '../more'
import { closeInPane } from '../panes'
import { everybody, MemberFace, namesOf } from '../people'
import { findOpenFolders, onePerMember } from './open-folders'
import { PlaceRows } from './place-rows'

interface PlacePageProps {
  given: AdministeredOrganization
  place$: Observable<Workspace | List | undefined>
  accesses$: Observable<readonly ResourceAccess[]>
  ownerRoleId: string
  removeAccess: (uuid: string) => Promise<unknown>
  transfer: (userId: number) => Promise<unknown>
  archive: () => Promise<unknown>
  inside?: { workspaces: readonly Workspace[]; lists: readonly List[] }
  containerKey: string | undefined
  leave: () => void
}

/** Who has access to one workspace or list, for administrators who may not be in there themselves. */
export const PlacePage = component<PlacePageProps>('tavrikOrganizationPlace', (props, scope) => {
  const { given$, place$, accesses$, inside$, containerKey$, ownerRoleId$, removeAccess, transfer, archive, leave } =
    props
  const { resources$ } = peek(given$)
  const $dialog = dialogAround(scope)
  const dialogs = scope.service('TavrikUiDialogService')
  const confirming = scope.service('TavrikConfirmService')
  const { getGroupName } = scope.service('TavrikOrganizationService')
  const act = (done: () => Promise<unknown>) => () => void done().catch(ignoreCancel)

  const withAccess = <T extends { id: number }>(
    accesses: readonly ResourceAccess[],
    records: readonly T[],
    key: 'userId' | 'groupId',
  ) => {
    const held = new Map(accesses.map(access => [access[key], access]))
    return sortBy(
      records.flatMap(record => {
        const access = held.get(record.id)
        return access ? [{ record, access }] : []
      }),
      [({ access }) => findRole(access.roleId)?.sortOrder ?? Number.POSITIVE_INFINITY],
    )
  }
  async function remove(name: string, { uuid }: ResourceAccess): Promise<void> {
    const place = peek(place$)?.name ?? ''
    await confirming.confirmDelete({
      title: text('REMOVE_MEMBER', { name, place }),
      text: text('SHARING.CONFIRM_REMOVAL', { name, place }),
      okButtonText: text('BUTTONS.REMOVE'),
    })
    await removeAccess(uuid)
  }
  async function handOver({ id, fullname }: Member): Promise<void> {
    const values = { user: fullname, place: peek(place$)?.name ?? '' }
    await confirming.confirm({
      title: text('TRANSFER_OWNERSHIP_DIALOG.HEADING', values),
      text: text('TRANSFER_OWNERSHIP_DIALOG.CONFIRM', values),
      okButtonText: text('TRANSFER_OWNERSHIP_DIALOG.SUBMIT'),
    })
    await transfer(id)
  }
  async function putAway(): Promise<void> {
    await confirming.confirmDelete({
      title: text('ADMINISTRATION.ARCHIVE', { name: peek(place$)?.name ?? '' }),
      text: text('ADMINISTRATION.ARCHIVE_TEXT'),
      okButtonText: text('ADMINISTRATION.ARCHIVE_IT'),
    })
    await archive()
    leave()
  }
  /** Whoever comes in from folders around has no access here that could be taken away. */
  const around$ = scope.ComputedObservableValue(() => {
    const place = place$.getValue()
    const { workspaces, accesses } = resources$.getValue()
    const folders = place
      ? findOpenFolders(
          place,
          keyBy(workspaces, ({ id }) => id),
        )
      : []
    const ofFolders = folders.flatMap(({ id }) =>
      accesses.filter(({ accessType, workspaceId }) => accessType === 'Workspace' && workspaceId === id),
    )
    const here = accesses$.getValue()
    const others = onePerMember([...here, ...ofFolders]).filter(access => !here.includes(access))
    return folders.map(folder => ({ folder, accesses: others.filter(({ workspaceId }) => workspaceId === folder.id) }))
  })
  const drawRow = (key: string, name: string, access: ResourceAccess, more: object, isFromHere = true) => {
    const role = findRole(access.roleId)
    const isOwner = access.roleId === ownerRoleId$.getValue()
    return (
      <ListRow
        key={key}
        {...more}
        title={name}
        subTitle={role && text(role.translateId)}
        actions={
          isFromHere &&
          !isOwner && (
            <Button
              kind="quiet"
              size="s"
              icon="x"
              label={text('REMOVE_MEMBER', { name })}
              onPress={act(() => remove(name, access))}
            />
          )
        }
      />
    )
  }

  return () => {
    const place = place$.getValue()
    const resources = resources$.getValue()
    const inside = inside$.getValue()
    if (!place) return <Empty icon="folder-off" title={text('ERRORS.NOT_FOUND.NAME')} />
    const users = withAccess(accesses$.getValue(), everybody(resources), 'userId')
    const groups = withAccess(accesses$.getValue(), resources.groups, 'groupId')
    const owner = users.find(({ access }) => access.roleId === ownerRoleId$.getValue())?.record
    const opensOwners = () =>
      selectDialog(
        dialogs,
        {
          options: resources.users.filter(({ id, registered_at }) => id !== owner?.id && registered_at),
          key: 'id',
          displayKey: 'fullname',
          submitOnSelect: true,
          title: text('ADMINISTRATION.NEW_OWNER'),
          getSubTitleForOption: ({ username }) => username,
          getAlsoFoundBy: namesOf,
        },
        { containerKey: peek(containerKey$) },
      )
    return (
      <>
        <DialogHeader title={place.name} cancel={$dialog && closeInPane($dialog)} />
        <DialogContent>
          <ListSection>
            <DialogToggle opens={opensOwners} onResult={user => act(() => handOver(user))()}>
              <ListRow
                tag="button"
                title={text('ADMINISTRATION.OWNER')}
                right={owner?.fullname ?? text('ADMINISTRATION.NOBODY')}
                opens="page"
              />
            </DialogToggle>
          </ListSection>
          {users.length > 0 && (
            <ListSection header={text('ORGANIZATION_DETAILS.MEMBERS')}>
              <Rows
                step={10}
                rows={users.map(({ record, access }) =>
                  drawRow(access.uuid, record.fullname, access, { left: <MemberFace user={record} /> }),
                )}
              />
            </ListSection>
          )}
          {groups.length > 0 && (
            <ListSection header={text('GROUPS')}>
              <Rows
                step={10}
                rows={groups.map(({ record, access }) =>
                  drawRow(access.uuid, getGroupName(record), access, { icon: 'users' }),
                )}
              />
            </ListSection>
          )}
          {around$.getValue().map(
            ({ folder, accesses }) =>
              accesses.length > 0 && (
                <ListSection key={folder.id} header={text('SHARING.ALSO_FROM', { place: folder.name })}>
                  <Rows
                    step={10}
                    rows={[
                      ...withAccess(accesses, everybody(resources), 'userId').map(({ record, access }) =>
                        drawRow(access.uuid, record.fullname, access, { left: <MemberFace user={record} /> }, false),
                      ),
                      ...withAccess(accesses, resources.groups, 'groupId').map(({ record, access }) =>
                        drawRow(access.uuid, getGroupName(record), access, { icon: 'users' }, false),
                      ),
                    ]}
                  />
                </ListSection>
              ),
          )}
          {inside && (
            <PlaceRows {...inside} isInside given={given$.getValue()} containerKey={containerKey$.getValue()} />
          )}
          <ListSection>
            <ListRow
              kind="destructive"
              icon="archive"
              title={text('ADMINISTRATION.ARCHIVE_IT')}
              onPress={act(putAway)}
            />
          </ListSection>
        </DialogContent>
      </>
    )
  }
})
