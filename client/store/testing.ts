/** The page's store over memory, with one list in it unless a test says otherwise. */
import { keyBy } from 'es-toolkit'
import { onTestFinished } from 'vitest'
import type { Stop } from '#client/core'
import type { ResourceName } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { Organization } from '#contract/organizations'
import type { StoreEvent, StoreRequest } from '#contract/store'
import type { User } from '#contract/users'
import type { ListView } from '#contract/views'
import { aList, taskFields } from '#shared/entries/testing'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { viewTypes } from '#shared/views/view-types'
import type { Store } from '../../sdk/host/store'
import type { DataStep } from '../../sdk/interfaces'
import { openMemoryStore } from '../../sdk/testing/memory-store'
import { openStore } from '.'
import type { MakeAccessors } from './building-blocks'
import type { openChannel } from './channel'

/**
 * Found by file name and loaded at once: a new accessors file beside or below this one is in every
 * test store without being listed here.
 */
const accessors = import.meta.glob<MakeAccessors>('./**/*.accessors.ts', { eager: true, import: 'default' })

/**
 * What a test lays down beforehand. With nothing given there is one workspace, one list with a
 * table, the task fields, no entries and a user who is signed in.
 */
export interface StoreContents {
  /** Null: a guest. */
  user?: Partial<User> | null
  workspaces?: readonly Workspace[]
  lists?: readonly List[]
  /**
   * Elements, entries and views find their list by listId. Those whose list is not among the lists
   * are left out.
   */
  elements?: readonly ListElement[]
  entries?: readonly ListEntry[]
  /** Without any, each list has a table. */
  views?: readonly ListView[]
  /** In each list, and the like in each workspace: "readOnlyListUser" there reads only. */
  roleId?: string
  /** Whatever else the device holds. */
  more?(step: DataStep): void
}

export const testUser: User = {
  id: 1,
  uuid: 'mara',
  username: 'mara',
  fullname: 'Mara Lindqvist',
  displayname: 'Mara Lindqvist',
  initials: 'ML',
  timezone: 'Europe/Berlin',
  settings: { language: 'en', dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A', startOfTheWeek: 'Sun' },
  updated_at: '2031-01-01T00:00:00.000Z',
}

const aTable = ({ id }: List): ListView => ({
  id: id,
  uuid: `table-${id}`,
  listId: id,
  name: 'Table',
  type: viewTypes.TABLE,
  isPublic: true,
  settings: {},
})

/**
 * Its id has to stay 1, since fillAccount names it as the primary organization and gives access to
 * it by that number.
 */
const anOrganization: Organization = {
  id: 1,
  uuid: 'organization-1',
  name: 'Lindqvist',
  showAsOrganization: false,
  settings: {},
  roleId: 'organizationOwner',
  canUsersDeleteThemselves: true,
  canUsersChangeTheirEmails: true,
  canUsersChangeTheirNames: true,
  canUsersChangeTheirUsernames: true,
  canUsersLoginWithPassword: true,
  canUsersLoginWithGoogle: true,
  canUsersLoginWithApple: true,
  canUsersLoginWithMicrosoft: true,
  canUsersLoginWithFacebook: true,
  canUsersLoginWithTrello: true,
  allowManualProvisioning: true,
}

const aHome: Workspace = {
  id: 1,
  uuid: 'workspace-1',
  name: 'Home',
  resourceType: 'folder',
  parentWorkspaceId: null,
  visibility: 0,
}

/**
 * Of two records with the same uuid the later one stays.
 */
const byUuid = <Item extends { uuid: string }>(records: readonly Item[]): Record<string, Item> =>
  keyBy(records, ({ uuid }) => uuid)

/** What a device has that holds all of this. */
function fill(step: DataStep, contents: StoreContents): void {
  // Defaults stand in for undefined only: null as user stays null and gets no account, while an
  // empty object becomes the whole testUser.
  const { user = {}, workspaces = [aHome], lists = [aList()], elements = taskFields, entries = [], more } = contents
  // Taken apart in a second step because the default views are made from the lists settled above.
  const { views = lists.map(aTable), roleId = 'listOwner' } = contents
  // Each workspace carries its own lists. A list with an unknown workspaceId appears in none of
  // them, yet its contents are still stored below.
  step.set(
    'WORKSPACES_WITH_LISTS',
    {},
    workspaces.map(workspace => ({ ...workspace, lists: lists.filter(list => list.workspaceId === workspace.id) })),
  )
  for (const { id: workspaceId } of workspaces)
    step.set('WORKSPACE_SYNCHRONIZATION', { workspaceId }, { workspaceId, wasSynchronizedAtLeastOnce: true })
  for (const { id: listId } of lists) {
    const isInList = (record: { listId: number }) => record.listId === listId
    step.set('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true })
    step.set('LIST_ELEMENTS', { listId }, byUuid(elements.filter(isInList)))
    step.set('VIEWS', { listId }, byUuid(views.filter(isInList)))
    // A Map keeps the entries in the order the test gave them, whatever their uuids look like.
    step.set('LIST_ENTRIES', { listId }, new Map(entries.filter(isInList).map(entry => [entry.uuid, entry])))
  }
  if (user) fillAccount(step, { ...testUser, ...user }, { workspaces, lists, roleId })
  // Comes last, so a test can replace what was set before.
  more?.(step)
}

type Places = Required<Pick<StoreContents, 'workspaces' | 'lists' | 'roleId'>>
function fillAccount(step: DataStep, user: User, { workspaces, lists, roleId }: Places): void {
  const access = { userId: user.id, updated_at: user.updated_at }
  // The same role one level up: "listOwner" becomes "workspaceOwner", and "readOnlyListUser"
  // becomes "readOnlyWorkspaceUser".
  const workspaceRoleId = roleId.replace('List', 'Workspace').replace('list', 'workspace')
  step.set('ACCESS_TOKEN', {}, 'token')
  step.set('CURRENT_USER', {}, user)
  step.set('USERS', {}, [user])
  step.set('ORGANIZATIONS_CONTAINER', {}, { primaryOrganizationId: 1, organizations: [anOrganization] })
  step.set('ACCESSES', {}, [
    { ...access, resourceType: 'Organization', resourceId: 1, roleId: 'organizationOwner' },
    ...workspaces.map(({ id }) => ({
      ...access,
      resourceType: 'Workspace' as const,
      resourceId: id,
      roleId: workspaceRoleId,
    })),
    ...lists.map(({ id }) => ({ ...access, resourceType: 'List' as const, resourceId: id, roleId })),
  ])
}

/** The store has answered this, and the page does not know yet. What it throws is what the page gets instead. */
type AnswerListener = (request: StoreRequest) => unknown

/** Between a page and the store in memory. Answers and events arrive in the order in which they left, as copies. */
function makeMemoryChannel(store: Store, afterAnswer: AnswerListener) {
  // Answers and events share this one chain, and each arrives after the one before it. An arrival
  // must not throw, as a rejected chain would skip those that follow.
  let lastArrival: Promise<unknown> = Promise.resolve()
  const inTurn = (arrive: () => void) => {
    lastArrival = lastArrival.then(arrive)
  }
  let hear = (_: StoreEvent) => {}
  function tell(event: StoreEvent): void {
    // Copied when it leaves, not when it arrives, so that later changes in the store cannot show
    // in it.
    const copy = structuredClone(event)
    inTurn(() => hear(copy))
  }
  const open: typeof openChannel = ({ onEvent, complete }) => {
    hear = onEvent
    // The present state is told first. Answers wait for this, so a page has heard the state before
    // its first request is settled.
    const isGreeted = store.getState().then(events => events.forEach(tell))
    let lastId = 0
    async function answer(request: StoreRequest): Promise<unknown> {
      await isGreeted
      const result = await store.answer(complete({ ...request, messageId: ++lastId, sentByTavrikSDK: true }))
      // The store has done its work by now. A listener that waits delays the answer, and one that
      // throws changes what the page hears but not what was stored.
      await afterAnswer(request)
      return structuredClone(result)
    }
    return {
      ask: request =>
        new Promise((resolve, reject) => {
          // A request that cannot be cloned throws within the executor and so rejects the promise.
          // Errors pass through a plain record, and the page gets a new TavrikError instead of the
          // store's own object.
          answer(structuredClone(request)).then(
            result => inTurn(() => resolve(result)),
            error => inTurn(() => reject(TavrikError.from(TavrikError.from(error).toRecord()))),
          )
        }),
    }
  }
  return { open, tell }
}

export async function openTestStore(contents: StoreContents = {}) {
  const listeners = new Set<AnswerListener>()
  // The memory store wants a listener before the channel exists, and the channel needs that store.
  // Events until the channel takes over go nowhere; the page gets the state when it opens the
  // channel.
  let tell = (_: StoreEvent) => {}
  const memory = await openMemoryStore(
    step => fill(step, contents),
    event => tell(event),
  )
  // Ties the store's end to the running test, so openTestStore has to be called from within one.
  onTestFinished(memory.store.end)
  const channel = makeMemoryChannel(memory.store, async request => {
    // One after the other in the order they were added. The first that throws keeps the later ones
    // from being asked.
    for (const listener of listeners) await listener(request)
  })
  tell = channel.tell
  const { store, addAccessors } = await openStore(undefined, { isInLegacyBrowser: true }, channel.open)
  addAccessors(Object.values(accessors))

  function onAnswer(listener: AnswerListener): Stop {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  return {
    ...memory,
    store,
    onAnswer,
    /** As the store does of its own accord. */
    tell: channel.tell,
    /** Until the returned function is called. */
    failLoads: (resource: ResourceName, error: ErrorKey = 'UNKNOWN_ERROR') =>
      onAnswer(request => {
        // Only loads of this resource fail: with 'VIEWS', a load of 'LIST_ENTRIES' is answered as
        // usual. The error takes the place of an answer the store has already given.
        if (request.type === 'loadRequest' && request.resource === resource) throw new TavrikError(error)
      }),
  }
}
