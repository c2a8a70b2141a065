/** Whoever comes into a list without being a member: by its public link, or by one with a password. */
import { sortBy } from 'es-toolkit'
import { carryOut, component, copyToClipboardWithToast, device, peek, text } from '#client/core'
import { Avatar, Button, dialogAround, Icon, ListRow, ListSection, type MenuItems, MenuToggle } from '#client/ui'
import type { Access } from '#contract/accesses'
import type { List } from '#contract/lists'
import { findRole } from '#shared/people/roles'
import { rolesFor } from '../members/list-access-details.dialog'
import { memberCommands } from '../members/member-commands'
import type { SharedPlace } from '../members/shared-place'
import { sayPublished } from '../publishing/say-published'
import { isRestricted } from '../restrictions/restrictions'
import { describeEnd } from './expiry'

interface LinkRowsProps {
  place: SharedPlace
  accesses: readonly Access[]
}

export const LinkRows = component<LinkRowsProps>('tavrikLinkAccesses', ({ place$, accesses$ }, scope) => {
  const place = peek(place$)
  const dialogs = scope.service('TavrikUiDialogService')
  const urls = scope.service('TavrikUrlService')
  const toasts = scope.service('ToastService')
  const { formatDate } = scope.service('FormatService')
  const { get } = scope.service('appConfig')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const containerKey = dialogAround(scope)?.containerKey
  const commands = memberCommands(scope, place, containerKey)
  const getList = () => place.record$.getValue() as List

  const openPublishing = () =>
    carryOut(dialogs.show('PublishListDialog', { list: peek(place.record$) as List }, { containerKey }))
  const addPasswordLink = () =>
    carryOut(
      dialogs.show('CreatePasswordProtectedAccessDialog', { list: peek(place.record$) as List }, { containerKey }),
    )
  const openDetails = (access: Access) =>
    carryOut(dialogs.show('ListAccessDetailsDialog', { list: peek(place.record$) as List, access }, { containerKey }))

  function copyPasswordLink({ uuid }: Access): void {
    const { shortId } = peek(place.record$) as List
    const redirect = urls.getListHref({ listShortId: shortId, includeView: false })
    const link = urls.getAbsolutePathOfState('authenticate-password-protected-access', { accessAllId: uuid, redirect })
    void copyToClipboardWithToast(link, toasts)
  }
  async function remove(access: Access): Promise<void> {
    await scope.service('TavrikConfirmService').confirmDelete({
      title: text('REMOVE_ACCESS'),
      text: text('REMOVE_ACCESS_CONFIRMATION'),
      okButtonText: text('SHARING.REMOVE'),
    })
    await place.remove(access)
  }

  function describe({ providerData, ...access }: Access) {
    const end = describeEnd(providerData?.expires_at, Date.now())
    const date = formatDate(providerData?.expires_at)
    const words = [
      end === 'none'
        ? text('SHARING.WITH_PASSWORD')
        : text(end === 'over' ? 'EXPIRED_ON_DATE' : 'EXPIRES_ON_DATE', { date }),
      isRestricted(access) && text('SHARING.IS_LIMITED'),
    ].filter(Boolean)
    const look = end === 'over' ? 'ui-date--overdue' : end === 'soon' ? 'ui-date--today' : undefined
    return <span class={look}>{words.join(' · ')}</span>
  }

  function drawRole(access: Access, name: string) {
    const role = findRole(access.roleId)
    if (!role) return null
    if (!place.may('assignRoles')) return <span class="tavrik-members__role">{text(role.translateId)}</span>
    const getRoles = (): MenuItems => [
      ...rolesFor(access).map(({ id, translateId, descriptionTranslateId }) => ({
        title: text(translateId),
        subtitle: text(descriptionTranslateId),
        isSelected: id === access.roleId,
        onPress: () => carryOut(commands.changeRole({ access, name }, id)),
      })),
      'line',
      { title: text('SHARING.RESTRICT'), hasMore: true, onPress: () => openDetails(access) },
    ]
    return (
      <MenuToggle heading={name} items={getRoles} isAtEnd>
        <Button kind="quiet" size="s" aria-label={text('SHARING.ROLE_OF', { name, role: text(role.translateId) })}>
          {text(role.translateId)}
          <Icon name="chevron-down" />
        </Button>
      </MenuToggle>
    )
  }

  const drawPasswordLink = (access: Access) => {
    const name = access.providerData?.name ?? ''
    const canRemove = place.may('remove')
    return (
      <ListRow
        key={access.uuid}
        left={<Avatar name={name} icon="lock" color="grey" size="l" isDecoration />}
        title={name}
        subTitle={describe(access)}
        actions={
          <>
            {!device.isPhone && (
              <Button size="s" onPress={() => copyPasswordLink(access)}>
                {text('BUTTONS.COPY')}
              </Button>
            )}
            {drawRole(access, name)}
            {canRemove || device.isPhone ? (
              <MenuToggle
                heading={name}
                isAtEnd
                items={() => [
                  device.isPhone && {
                    title: text('SHARING.COPY_LINK'),
                    icon: 'copy',
                    onPress: () => copyPasswordLink(access),
                  },
                  canRemove && {
                    title: text('SHARING.REMOVE'),
                    icon: 'trash',
                    isDanger: true,
                    onPress: () => carryOut(remove(access)),
                  },
                ]}
              >
                <Button kind="quiet" size="s" icon="dots" label={text('SHARING.MORE_FOR', { name })} />
              </MenuToggle>
            ) : (
              <span class="tavrik-members__no-more" />
            )}
          </>
        }
      />
    )
  }

  return () => {
    const list = getList()
    const accesses = accesses$.getValue()
    const open = accesses.find(({ provider }) => provider === 'public')
    const byPassword = sortBy(
      accesses.filter(({ provider }) => provider === 'password'),
      [({ roleId }) => findRole(roleId)?.sortOrder, ({ providerData }) => providerData?.name.toLowerCase(), 'uuid'],
    )
    const canPublish =
      get('supportsPublicListAccess') && hasPermissionsInResource({ listId: place.id, permissions: ['publishList'] })
    const canProtect = get('supportsPasswordAccesses') && place.may('share')
    if (!open && !byPassword.length && !canPublish && !canProtect) return null
    return (
      <ListSection
        header={text('SHARING.LINKS')}
        action={
          canProtect && (
            <Button kind="quiet" size="s" icon="plus" onPress={addPasswordLink}>
              {text('SHARING.PASSWORD_LINK')}
            </Button>
          )
        }
      >
        {(open || canPublish) && (
          <ListRow
            left={<Avatar name="" icon="world" color="grey" size="l" isDecoration />}
            title={text('PUBLIC_ACCESS')}
            subTitle={[sayPublished(list), open && isRestricted(open) && text('SHARING.IS_LIMITED')]
              .filter(Boolean)
              .join(' · ')}
            actions={
              <>
                {canPublish && (
                  <Button size="s" onPress={openPublishing}>
                    {text(list.isPublic ? 'SHARING.LINK_AND_VIEWS' : 'BUTTONS.PUBLISH')}
                  </Button>
                )}
                {open && !device.isPhone && drawRole(open, text('PUBLIC_ACCESS'))}
                {open && !device.isPhone && <span class="tavrik-members__no-more" />}
              </>
            }
          />
        )}
        {byPassword.map(drawPasswordLink)}
      </ListSection>
    )
  }
})
