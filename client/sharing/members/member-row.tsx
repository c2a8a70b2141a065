/*
 * Draws one member as a row: face, name, a line of description, the role, and a menu of further
 * actions. What is offered follows from the access, from the rights in the place and from whether
 * the member is the owner or oneself. The row changes nothing itself: presses go to the commands
 * or to the callbacks of the page, and most commands run through carryOut.
 */
import { describeAbsence } from '#client/controls'
import { carryOut, text } from '#client/core'
import { Avatar, Button, faceOf, Icon, ListRow, type MenuItems, MenuToggle } from '#client/ui'
import { findRole } from '#shared/people/roles'
import type { MemberCommands } from './member-commands'
import { type PlaceMember, toListRoleId } from './members'
import type { SharedPlace } from './shared-place'

interface MemberRowProps {
  member: PlaceMember
  place: SharedPlace
  commands: MemberCommands
  /** Of a group: who is in it. */
  groupSummary?: string
  openGroup?: () => void
  /** Where fields and entries can be left out. */
  restrict?: (member: PlaceMember) => void
}

/**
 * The first thing that applies wins: restrictions, then the summary of a group, then the absence
 * of a person, and last their username. A restricted person who is away is therefore described by
 * the restrictions alone.
 */
function describe({ access, user, group }: PlaceMember, groupSummary: string | undefined): string | undefined {
  const left = [
    access.entryRestrictions && text('ENTRY_RESTRICTIONS'),
    access.elementRestrictions && text('ELEMENT_RESTRICTIONS'),
  ].filter(Boolean)
  if (left.length) return left.join(' · ')
  if (group) return groupSummary
  return user && (describeAbsence(user) ?? user.username)
}

/** One person or group, with the role as a menu and whatever else can be done for them behind the dots. */
export function MemberRow({ member, place, commands, groupSummary, openGroup, restrict }: MemberRowProps) {
  const { access, user, group, name } = member
  // An access from around the place can get another role here, but it cannot be removed here. That
  // is why the entry for removal asks for a direct one.
  const isDirect = place.isDirect(access)
  // The owner's role has no menu, and the owner can neither leave nor be removed here. The entry
  // for making somebody owner is left out for them too.
  const isOwner = access.roleId === place.ownerRoleId
  const isMe = commands.isMe(member)
  const isWaiting = user !== undefined && !user.registered_at
  const role = findRole(access.roleId)
  const canAssign = !isOwner && place.may('assignRoles')
  // Somebody not registered and without any mail gets the invite button in the row. With an
  // emailCount of 1 or more they get the entry for inviting again in the menu, so the two never
  // show together.
  const isUnreachable = isWaiting && !user.emailCount && place.may('share')

  const getRoles = (): MenuItems => [
    ...place.roles.map(({ id, translateId, descriptionTranslateId }) => ({
      title: text(translateId),
      subtitle: text(descriptionTranslateId),
      isSelected: id === (place.type === 'list' ? toListRoleId(access.roleId) : access.roleId),
      // Picking the role that is already selected is harmless, as changeRole sends no update for
      // it.
      onPress: () => carryOut(commands.changeRole(member, id)),
    })),
    'line',
    // Also for roles that see everything: what it opens says so, and offers the others.
    restrict && { title: text('SHARING.RESTRICT'), hasMore: true, onPress: () => restrict(member) },
  ]
  // Entries that do not apply turn into false, null or undefined and stay in the array. The
  // dividing line is always there.
  const others: MenuItems = [
    openGroup && { title: text('SHARING.SHOW_GROUP'), icon: 'users', onPress: openGroup },
    isWaiting &&
      Boolean(user.emailCount) &&
      place.may('share') && {
        title: text('SHARING.INVITE_AGAIN'),
        icon: 'mail',
        onPress: () => carryOut(commands.inviteAgain(user)),
      },
    user?.registered_at && !isOwner && place.may('transfer')
      ? { title: text('SHARING.MAKE_OWNER'), icon: 'crown', onPress: () => carryOut(commands.transfer(user)) }
      : null,
    'line',
    isDirect &&
      !isOwner &&
      (isMe || place.may('remove')) && {
        title: text(isMe ? 'SHARING.LEAVE' : 'SHARING.REMOVE'),
        icon: isMe ? 'logout' : 'user-minus',
        isDanger: true,
        // Leaving is open to any member with a direct access who is not the owner; taking out
        // others needs the right to remove.
        onPress: () => carryOut(commands.remove(member)),
      },
  ]
  // The line alone must not count, or a row without any action would get a button that opens an
  // empty menu. Such a row gets a placeholder instead.
  const hasOthers = others.some(item => item && item !== 'line')

  return (
    <ListRow
      left={
        user ? (
          <Avatar {...faceOf(user)} size="l" isDecoration />
        ) : (
          <Avatar name={name} icon={group?.isAllUsers ? 'building' : 'users'} size="l" isDecoration />
        )
      }
      title={
        <>
          {name} {isMe && <span class="ui-muted">{text('SHARING.YOU')}</span>}
        </>
      }
      subTitle={describe(member, groupSummary)}
      actions={
        <>
          {isUnreachable && (
            <Button size="s" onPress={() => commands.inviteOrReplace(user)}>
              {text('SHARING.INVITE')}
            </Button>
          )}
          {canAssign ? (
            <MenuToggle heading={name} items={getRoles} isAtEnd>
              <Button
                kind="quiet"
                size="s"
                aria-label={text('SHARING.ROLE_OF', { name, role: role ? text(role.translateId) : '' })}
              >
                {role && text(role.translateId)}
                <Icon name="chevron-down" />
              </Button>
            </MenuToggle>
          ) : (
            <span class="tavrik-members__role">{role && text(role.translateId)}</span>
          )}
          {hasOthers ? (
            <MenuToggle heading={name} items={() => others} isAtEnd>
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
