/** The members of a list or workspace: the same page for both. */
import './members.css'
import type { ComponentChildren } from 'preact'
import { carryOut, component, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  dialogAround,
  ListRow,
  ListSection,
  Loaded,
  load,
  List as Rows,
  SearchField,
  selectDialog,
} from '#client/ui'
import type { Access } from '#contract/accesses'
import type { Group } from '#contract/groups'
import { TavrikWorkspaceDialogTabs } from '#shared/constants/data-model/dialogs'
import { createUUID } from '#shared/utils/random'
import { memberCommands } from './member-commands'
import { MemberRow } from './member-row'
import { keepPlaces, matches, type PlaceMember, toMembers } from './members'
import type { SharedPlace } from './shared-place'

/** More than these are searched rather than read. */
const glance = 10
/**
 * Each press on the last row adds as many again. With 60 members in a section, 25 are drawn with
 * 35 announced, then 50 with 10 announced, then all of them.
 */
const pageLength = 25

interface MembersPageProps {
  place: SharedPlace
  restrict?: (member: PlaceMember) => void
  /** What whoever shares the place should know. */
  notice?: ComponentChildren
  /** Below the members: who else comes in. */
  children?: (accesses: readonly Access[]) => ComponentChildren
}

/**
 * The outer function runs once and sets up loading, state and commands; the function it returns
 * draws. The place is read once at the start, so the page stays with that place for as long as it
 * lives.
 */
export const MembersPage = component<MembersPageProps>('tavrikMembersPage', (props, scope) => {
  const place = peek(props.place$)
  const { restrict, children } = props
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const organizations = scope.service('TavrikOrganizationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  // Dialogs opened from here get the key of the dialog around the page. Without one around it, the
  // key is undefined.
  const containerKey = dialogAround(scope)?.containerKey
  const commands = memberCommands(scope, place, containerKey)
  const query$ = ObservableValue('')
  // Both sections share this limit, so asking for more in one of them lengthens the other as well.
  const limit$ = ObservableValue(pageLength)

  // The last reading that succeeded. It is shown when a later one fails, gives the order for the
  // next one, and tells the dialogs who is already here.
  let last: { accesses: readonly Access[]; members: readonly PlaceMember[] } | undefined
  /** Only the role that somebody's group has here counts for them, not the one from around this place. */
  async function loadAccessesInForce(): Promise<readonly Access[]> {
    const accesses = await place.loadAccesses()
    // Takes the ids of groups with a direct access only. Accesses of persons have no group id and
    // fall out through the empty array.
    const groupIds = accesses.flatMap(access => (place.isDirect(access) && access.groupId) || [])
    const users = await Promise.all(groupIds.map(id => store.group({ id }).resolveUsers()))
    const inGroupsHere = new Set<number | null | undefined>(users.flat().map(({ id }) => id))
    // If user 9 is in a group added here and also has an access from around the place, the latter
    // is dropped. Direct accesses stay in any case, and so do inherited ones of groups, since they
    // have no user id to be found in the set.
    return accesses.filter(access => place.isDirect(access) || !inGroupsHere.has(access.userId))
  }
  async function read() {
    const accesses = await loadAccessesInForce()
    const userIds = accesses.flatMap(({ userId }) => userId ?? [])
    const groupIds = accesses.flatMap(({ groupId }) => groupId ?? [])
    // Users and groups are independent of each other and load side by side. Without group ids
    // there is no request for groups.
    const [users, groups] = await Promise.all([
      store.users().loadByIds(userIds),
      groupIds.length ? store.groups().loadByIds(groupIds) : [],
    ])
    const members = toMembers(accesses, users, groups, organizations.getGroupName)
    // The members shown before are handed in so that rows can keep their places across a reload.
    // At the first reading there are none.
    return { accesses, members: keepPlaces(members, last?.members) }
  }
  const loaded = load(scope, async () => {
    try {
      // Assigned only once the whole reading has succeeded, so a failure halfway leaves the
      // earlier members untouched. The first failure is thrown on, as there is nothing to show
      // yet.
      last = await read()
    } catch (error) {
      // What is shown stays, and the next change tries again.
      if (!last) throw error
      console.error('Members could not be loaded', error)
    }
    return last
  })
  scope.own(place.onAccessesChanged(loaded.reload))
  // Visibility decides who comes in from around the place, so a change of it needs a new reading.
  // Other changes of the record, such as its name, do not.
  scope.own(scope.ComputedObservableValue([place.record$], ({ visibility }) => visibility).onChange(loaded.reload))

  // Empty until the first reading is done.
  const membersHere = () => (last?.members ?? []).filter(({ access }) => place.isDirect(access))

  async function addMember(): Promise<void> {
    // Only those with a direct access are disabled. Somebody who comes in from around the place
    // can still be chosen and then gets an access of their own.
    const chosen = await dialogs.show(
      'AddMemberDialog',
      {
        title: text('ADD_MEMBER'),
        organizationId: place.getOrganizationId(),
        disabledUserIds: membersHere().flatMap(({ user }) => user?.id ?? []),
        send: place.invite,
      },
      { containerKey },
    )
    // An invited person has already been added through send and must not be added a second time.
    // The reload follows in both cases.
    if (chosen?.user && !chosen.invite) await place.addUser(chosen.user)
    loaded.reload()
  }

  /** Makes a group that holds nobody yet. */
  async function createGroup(organizationId: number): Promise<Group> {
    const name = await scope.service('TavrikConfirmService').prompt({
      title: text('SHARING.NEW_GROUP'),
      inputPlaceholder: text('SHARING.NAME'),
      okButtonText: text('BUTTONS.CREATE'),
    })
    const group = { uuid: createUUID(), name }
    // The object made above has only a uuid and a name. The server's answer is awaited because the
    // result is used as a full group straight away, when it is given access.
    return store.dispatch(store.organizationGroups({ organizationId }).createGroup(group), {
      waitForServerResponse: true,
    })
  }
  async function addGroup(organizationId: number): Promise<void> {
    // Groups that are here only from around the place are not in this set, so they can be given a
    // role of their own.
    const taken = new Set(membersHere().flatMap(({ group }) => group?.id ?? []))
    const mayCreate = hasPermissionsInResource({ organizationId, permissions: ['createOrganizationGroups'] })
    const group = await selectDialog<Group>(
      dialogs,
      {
        title: text('GROUPS'),
        options: await store.organizationGroups({ organizationId }).load(),
        key: 'id',
        getTitleForOption: organizations.getGroupName,
        getSubTitleForOption: organizations.getGroupMembershipSummary,
        isOptionDisabled: ({ id }) => taken.has(id),
        submitOnSelect: true,
        ...(mayCreate && {
          // Without the right to create groups, the spread adds nothing and the selection has no
          // button for a new one.
          createOption: () => createGroup(organizationId),
          createButtonText: text('SHARING.NEW_GROUP'),
        }),
      },
      { containerKey },
    ).open()
    // Reached only with a chosen or newly created group. No reload is called here: the page hears
    // of it through onAccessesChanged.
    await place.addGroup(group)
  }

  // Serves both sections. Restricting is passed on for lists only, even if the page was given a
  // callback for a workspace.
  function drawRows(members: readonly PlaceMember[]) {
    const limit = limit$.getValue()
    return (
      <>
        {members.slice(0, limit).map(member => (
          <MemberRow
            key={member.access.uuid}
            {...{ member, place, commands }}
            restrict={place.type === 'list' ? restrict : undefined}
            groupSummary={member.group && organizations.getGroupMembershipSummary(member.group)}
            openGroup={
              member.group &&
              (() =>
                carryOut(
                  dialogs.show(
                    'OrganizationGroupMembersDialog',
                    { groupId: member.group?.id as number },
                    { containerKey },
                  ),
                ))
            }
          />
        ))}
        {members.length > limit && (
          <ListRow
            kind="action"
            title={text('SHARING.SHOW_MORE', { count: members.length - limit })}
            onPress={() => limit$.setValue(limit + pageLength)}
          />
        )}
      </>
    )
  }

  function drawIncluded(included: readonly PlaceMember[]) {
    const outer = place.outer$.getValue()
    // Without an outer place there is no section. With one, it shows if there are rows, if its
    // members are let in, or if one may decide about that. Somebody without this right sees
    // nothing when they are left out and no row is found.
    if (!outer || !(included.length || place.may('include') || place.isIncluding())) return null
    const isIncluding = place.isIncluding()
    // Opens the outer place at its members, where the roles that come from there can be changed by
    // those with the right to do so.
    const openOuter = () =>
      carryOut(
        dialogs.show(
          'WorkspaceDialog',
          { workspace: outer, initialTab: TavrikWorkspaceDialogTabs.members },
          { useAsMaster: true },
        ),
      )
    return (
      <ListSection
        header={text('SHARING.ALSO_FROM', { place: outer.name })}
        action={
          place.may('include') && (
            <Button kind="quiet" size="s" onPress={() => place.setIncluding(!isIncluding)}>
              {text(isIncluding ? 'SHARING.LEAVE_OUT' : 'SHARING.LET_IN')}
            </Button>
          )
        }
        footer={isIncluding && place.type === 'workspace' && included.length > 0 && text('SHARING.ROLES_HOLD_AROUND')}
      >
        {included.length ? (
          drawRows(included)
        ) : (
          <ListRow
            title={<span class="ui-muted">{text(isIncluding ? 'SHARING.ALL_HERE' : 'SHARING.LEFT_OUT')}</span>}
          />
        )}
        {hasPermissionsInResource({ workspaceId: outer.id, permissions: ['getWorkspaceAccesses'] }) && (
          <ListRow
            icon="users"
            title={text('SHARING.MEMBERS_OF', { place: outer.name })}
            opens="page"
            onPress={openOuter}
          />
        )}
      </ListSection>
    )
  }

  return () => {
    const organizationId = place.getOrganizationId()
    // A place without an organization offers no groups. The right asked for here is to read the
    // accesses of the organization, on top of the right to share.
    const hasGroups =
      organizationId !== undefined &&
      hasPermissionsInResource({ organizationId, permissions: ['getOrganizationAccesses'] })
    return (
      <Loaded of={loaded}>
        {({ accesses, members }) => {
          // The search applies before the split, so it filters both sections. The field itself
          // depends on the unfiltered number and appears from 11 members on; otherwise it would
          // vanish while somebody types. What stands below gets all accesses in force, whatever is
          // searched for.
          const found = members.filter(matches(query$.getValue()))
          // The order of the two flags matters: first those with a direct access, then those from
          // around the place.
          const [here, included] = [true, false].map(isHere =>
            found.filter(({ access }) => place.isDirect(access) === isHere),
          )
          return (
            <Rows>
              {place.may('share') && props.notice$.getValue()}
              {place.may('share') && (
                <div class="tavrik-members__tools">
                  <Button kind="primary" icon="user-plus" onPress={() => addMember()}>
                    {text('ADD_MEMBER')}
                  </Button>
                  {hasGroups && (
                    <Button icon="users" onPress={() => addGroup(organizationId)}>
                      {text('SHARING.ADD_GROUP')}
                    </Button>
                  )}
                </div>
              )}
              {members.length > glance && <SearchField value$={query$} placeholder={text('SHARING.SEARCH')} />}
              <ListSection header={text('MEMBERS')}>{drawRows(here as PlaceMember[])}</ListSection>
              {drawIncluded(included as PlaceMember[])}
              {children(accesses)}
            </Rows>
          )
        }}
      </Loaded>
    )
  }
})
