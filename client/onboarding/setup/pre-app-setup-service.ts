/**
 * `BasePreAppSetupService`: what happens before somebody sees the app for the first time. A newcomer is led to a project of
 * their own; whoever was invited, or uses another app of the suite, has something to look at already.
 */
import { ignoreCancel, joinNames, type Needs, peek, text } from '#client/core'
import { nextListColor } from '#client/lists'
import { guessName } from '#client/sharing'
import { describeError } from '#client/shell'
import type { ActionName, ActionObject, ResultOf } from '#contract/define'
import type { List } from '#contract/lists'
import { toValue } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { type UserViewType, viewTypes } from '#shared/views/view-types'
import type { SetupInputs } from './first-project'
import { offeredViews } from './project-preview'

export interface BasePreAppSetupService {
  updateTitle(): void
  /** The first list of the person, to show them around in. */
  startPreAppSetup(): Promise<List | undefined>
  /** Goes on where an attempt before has failed. */
  createInitialProject(inputs: SetupInputs): Promise<List>
  /** The same questions, and nothing is made. */
  debugPreAppSetup(): Promise<SetupInputs>
}

declare module '#client/core' {
  interface Services {
    BasePreAppSetupService: BasePreAppSetupService
  }
}

export const preAppSetupNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'TavrikOrganizationService',
  'WorkspacesAndListsLiveCache',
  'TavrikTitleService',
  'TavrikUiDialogService',
  'TavrikOnboardingService',
  'ToastService',
  'HttpService',
  'globals',
] as const

/** Nothing of it is undone with the first Ctrl+Z in the new project. */
const once = { addToUndoStack: false }
const answered = { ...once, waitForServerResponse: true, manualErrorHandling: true }

export function makePreAppSetupService({
  TavrikStore: store,
  AuthenticationService: users,
  TavrikOrganizationService: organizations,
  WorkspacesAndListsLiveCache: cache,
  TavrikTitleService,
  TavrikUiDialogService: dialogs,
  TavrikOnboardingService: onboarding,
  ToastService: toasts,
  HttpService: http,
  globals: { appType },
}: Needs<(typeof preAppSetupNeeds)[number]>): BasePreAppSetupService {
  /** The same at every attempt: what an attempt before has made is found by them. */
  const [folderUuid, listUuid] = [createUUID(), createUUID()]

  async function isNewcomer(): Promise<boolean> {
    const own = await organizations.getOrganizationOfCurrentUser()
    if (Object.keys(peek(organizations.organizationsById$)).length > 1) return false
    if ((await cache.getWorkspacesWithLists()).length || (await cache.getLists()).length) return false
    return own !== undefined && organizations.doesCurrentUserOwnOrganization(own)
  }

  /** Who is offline is told at once, and nothing waits for the connection behind their back. */
  function sure<Name extends ActionName>(action: ActionObject<Name>): Promise<ResultOf<Name>> {
    if (!store.isOnline()) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
    return store.dispatch(action, answered)
  }

  async function install(organizationName = ''): Promise<void> {
    if (!users.isCurrentAppInstalled()) await sure(store.currentUser().installApp({ appType }))
    const organization = await organizations.getOrganizationOfCurrentUser()
    if (organization && organizationName && organizationName !== organization.name)
      await store
        .dispatch(store.organization({ id: organization.id }).update({ name: organizationName }), {
          ...once,
          failSilently: true,
        })
        .catch(() => {})
    await store.syncAllUserResources()
  }

  async function createProject({ projectName, viewType }: SetupInputs): Promise<List> {
    const known = peek(cache.allWorkspaces$).find(({ uuid }) => uuid === folderUuid)
    const name = text('LISTS', { listType: 'project' })
    const folder = known ?? (await sure(store.workspaces().create({ uuid: folderUuid, name, resourceType: 'folder' })))
    const list = known?.lists?.find(({ uuid }) => uuid === listUuid)
    const values = { name: projectName, defaultViewModus: viewType }
    if (list) return sure(store.list({ id: list.id }).update(values))
    const { createList } = store.workspace({ id: folder.id })
    return sure(createList({ uuid: listUuid, ...values, resourceType: 'project', iconColor: nextListColor([]) }))
  }

  async function addTasks(listId: number, tasks: readonly string[]): Promise<void> {
    const elements = await store.elements({ listId }).load()
    const title = elements.find(({ isPrimary }) => isPrimary)
    const people = elements.find(({ resourceRole }) => resourceRole === 'assignments')
    // There is nobody else yet, and home shows what somebody has to do.
    const isMine = people && users.currentUser ? toValue(`${people.uuid}_persons`, [users.currentUser.id]) : {}
    const entries = tasks.map(task => ({ ...toValue(`${title?.uuid}_text`, task), ...isMine }))
    // What can't be sent now waits in the queue: it was typed.
    await store.dispatch(store.entries({ listId }).create(entries), once)
  }

  /** What somebody has to do is in sight from the start, whichever lists they come to work in. */
  async function addPersonalViews(list: List | undefined, today: { filterByUserId?: number } = {}): Promise<void> {
    if ((await store.userViews().load()).length) return
    const elements = list ? await store.elements({ listId: list.id }).load() : []
    const dueDate = elements.find(({ resourceRole }) => resourceRole === 'dueDate')
    const sources =
      list && dueDate
        ? [{ listId: list.id, dateElementId: dueDate.id, color: list.iconColor ?? nextListColor([]), visible: true }]
        : []
    const add = (type: UserViewType, name: string, settings: object) =>
      store.dispatch(store.userView({ uuid: createUUID() }).create({ type, name, settings: { ...settings } }), once)
    await add(viewTypes.USER_TODAY, text('USER_VIEW_NAMES.USER_TODAY'), today)
    await add(viewTypes.USER_CALENDAR, text('VIEW_MODI.CALENDAR'), { viewMode: 'month', sources })
  }

  /** So that there is something to switch between. The list has the chosen one by itself. */
  const addOtherViews = (listId: number, chosen: number) =>
    Promise.all(
      offeredViews
        .filter(({ type }) => type !== chosen)
        .map(({ type, name }) =>
          store.dispatch(
            store.listView({ listId, uuid: createUUID() }).create({ type, name: text(name), isPublic: true }),
            once,
          ),
        ),
    )

  /** Answers with those whom this has failed for. */
  async function invite(listId: number, emails: readonly string[]): Promise<{ left: readonly string[]; why: unknown }> {
    const organization = emails.length ? await organizations.getOrganizationOfCurrentUser() : undefined
    if (!organization) return { left: emails, why: undefined }
    const present = new Set([users.currentUser?.uuid])
    const bringIn = async (email: string) => {
      const given = { email, name: guessName(email) || text('ORGANIZATION_GUEST'), roleId: 'organizationUser' }
      const place = { organizationId: organization.id }
      // Asked directly, because one notice tells of all who could not be invited.
      const { user } = await http.ask('POST organizations/:organizationId/members/invites', given, place)
      // Some name themselves, too, or write the same address in two ways.
      if (present.has(user.uuid)) return
      present.add(user.uuid)
      const access = { uuid: createUUID(), userUUID: user.uuid }
      await store.dispatch(store.listAccesses({ listId }).create(access), once)
    }
    const ends = await Promise.allSettled(emails.map(bringIn))
    const left = emails.filter((_, index) => ends[index]?.status === 'rejected')
    return { left, why: ends.find(end => end.status === 'rejected')?.reason }
  }

  /** The wizard is over by then, and with it what was typed there: so the notice stays, and can try again. */
  function tellFailure(title: string, why: unknown, tryAgain: () => Promise<void>): void {
    console.error('A part of the first project is missing', why)
    toasts.error(title, {
      message: describeError(TavrikError.from(why)),
      action: { title: text('BUTTONS.TRY_AGAIN'), onPress: () => void tryAgain() },
    })
  }
  async function inviteAll(list: List, emails: readonly string[]): Promise<void> {
    const { left, why } = await invite(list.id, emails).catch(error => ({ left: emails, why: error }))
    if (left.length)
      tellFailure(text('PRE_APP_SETUP.NOT_INVITED', { people: joinNames(left) }), why, () => inviteAll(list, left))
  }
  const addAllTasks = (list: List, tasks: readonly string[]): Promise<void> =>
    addTasks(list.id, tasks).catch(error =>
      tellFailure(text('PRE_APP_SETUP.NOT_ADDED', { tasks: joinNames(tasks) }), error, () => addAllTasks(list, tasks)),
    )

  const service: BasePreAppSetupService = {
    updateTitle: () => TavrikTitleService.setTitle(() => text('PRE_APP_SETUP.CREATE_FIRST_PROJECT_HEADING')),

    async startPreAppSetup() {
      await users.whenInitialUserResourceSyncDone
      // Somebody may have shared a list meanwhile: it is not the one that was just made.
      const made =
        (await isNewcomer()) && (await dialogs.createDialog('BasePreAppSetupDialog', {}).open().catch(ignoreCancel))
      if (made) return made as List
      if (users.currentUser?.appInstances?.length) await dialogs.createDialog('InstallAppDialog', { appType }).open()
      else await install()
      const [list] = await cache.getLists()
      // Nobody waits for them: they can be made at any time, and the store says what failed.
      // Among colleagues most tasks of a day are those of others: “Only mine” is on.
      void addPersonalViews(list, { filterByUserId: users.currentUser?.id }).catch(() => {})
      return list
    },

    async createInitialProject(inputs) {
      await install(inputs.organizationName)
      const list = await createProject(inputs)
      await Promise.all([
        inputs.tasks.length && addAllTasks(list, inputs.tasks),
        // The store says what failed, and views can be added at any time.
        Promise.allSettled([addOtherViews(list.id, inputs.viewType), addPersonalViews(list)]),
        inviteAll(list, inputs.emails),
      ])
      onboarding.trackEvent({ name: 'pre-app-finished' }).catch(() => {})
      return list
    },

    debugPreAppSetup: () =>
      dialogs.createDialog('BasePreAppSetupDialog', { debugMode: true }).open() as Promise<SetupInputs>,
  }
  return service
}
