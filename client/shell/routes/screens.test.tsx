/**
 * The states whose screens other areas bring, with router and dialogs as the page has them, and small screens in their
 * place.
 */
import { memoryLocationPlugin } from '@uirouter/core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import {
  applicationScope,
  component,
  createRouter,
  ObservableValue,
  peek,
  RouterContext,
  RouterView,
} from '#client/core'
import { DockColumn, defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import { viewTypes } from '#shared/views/view-types'
import { makeUrlService } from '../../core/addresses/url-service'
import { pageServices, show } from '../../core/testing'
import { makeHomeScreenService } from '../../home/home-screen-service'
import listStates from '../../lists/lists.states'
import { withDialogs } from '../../ui/dialog/testing'
import { makeBarParameters } from './bar-parameters'
import homeStates from './home.states'
import { showFailedStates } from './main-view'
import { registerStates } from './register'
import { makeTitleService } from './title-service'
import workspaceStates from './workspaces.states'

const list = { id: 1, uuid: 'list', shortId: 'rebrand', name: 'Rebrand', workspaceId: 1 }
/**
 * The kind of a workspace doubles as its uuid, short ID and name, so '/w/document' leads to the
 * workspace that is a document. The IDs run from 1 to 4.
 */
const workspaces = ['folder', 'document', 'groupChat', 'viewContainer'].map((resourceType, at) => ({
  id: at + 1,
  uuid: resourceType,
  shortId: resourceType,
  name: resourceType,
  resourceType,
}))
const aView = (uuid: string, type: number) => ({ uuid, name: uuid, type })
const week = aView('week', viewTypes.USER_CALENDAR)
const board = aView('board', viewTypes.USER_KANBAN)
const survey = aView('survey', viewTypes.FORM)
/**
 * Answers like a load by ID: what is undefined becomes a rejection with NOT_FOUND. The refusals
 * below and the fallback to the empty dashboard rest on this.
 */
const found = async <T,>(record: T | undefined): Promise<T> => record ?? Promise.reject(new TavrikError('NOT_FOUND'))
/**
 * Knows the week and the board, and refuses any other ID. The survey is reached through
 * `listViews` instead.
 */
const loadUsingAllId = ({ viewAllId }: { viewAllId: string }) =>
  found([week, board].find(({ uuid }) => uuid === viewAllId))

/**
 * The button carries the entry's uuid, by which the tests find it in the page. A click on it
 * cancels the dialog, as closing the details by hand would.
 */
const Details = defineDialog<{ listEntry: ListEntry }>(
  'Details',
  { title: 'Details', isForm: false },
  ({ listEntry$ }, _, $dialog) =>
    () => <button type="button" data-entry={listEntry$.getValue().uuid} onClick={() => $dialog.cancel()} />,
)
/**
 * The uuids in the order of the page. Details that stayed open by mistake would add an item, so
 * comparing with ['b'] also proves that those of 'a' are gone.
 */
const openEntries = () =>
  [...document.querySelectorAll<HTMLElement>('[data-entry]')].map(({ dataset }) => dataset.entry)
const screens =
  'home-screen user-dashboard form chat document empty-dashboard workspace-state-explorer user-calendar-view user-kanban-view'.split(
    ' ',
  )

/**
 * Builds a page of its own at every call, with router, services, states and drawn views, so one
 * test can open several and compare them. `isViewLost` is a function because a test changes its
 * answer after the page is open.
 */
function open({
  isGuest = false,
  listView = survey,
  without = '',
  recentListShortIds = ['logo'],
  tasks = [] as readonly { uuid: string }[],
  isViewLost = (): boolean => false,
} = {}) {
  // Keeps the address in memory, so that going to a state leaves the address of the page that runs
  // the tests alone.
  const router = createRouter(memoryLocationPlugin)
  const application = withDialogs(pageServices())
  /** Each screen that was set up, with what it was given. */
  const shown: { name: string; given: Record<string, unknown> }[] = []
  // A screen gets what is resolved as separate props. They are gathered into one object here, so
  // that a test can look at them together.
  const aScreen = (name: string) => (given: Record<string, unknown>) => <Screen name={name} given={given} />
  // The outer function runs when a screen is set up, the inner one when it is drawn. Noting it in
  // the outer one means that a screen which stays and is drawn again adds nothing to `shown`.
  const Screen = component<(typeof shown)[number]>('testScreen', ({ name$, given$ }) => {
    shown.push({ name: peek(name$), given: peek(given$) })
    return () => null
  })
  // A name in `without` is missing from the map altogether, as in an app that lacks that screen:
  // without 'user-dashboard', eight of the nine are left.
  const elements = new Map(
    screens.filter(name => name !== without).map(name => [`tavrik-${name}`, async () => aScreen(name)]),
  )
  const checks = ChangeCallbackMixin<{ onLine: boolean }>()
  /** What the making of an entry's details waits for. */
  const delays: Record<string, Promise<unknown>> = {}
  async function makeDetails({ listEntry }: { listEntry: ListEntry }) {
    // Entries without a delay wait for undefined, which lets them go on almost at once.
    await delays[listEntry.uuid]
    return application.get('TavrikUiDialogService').createDialog(Details, { listEntry })
  }
  // One object for reading and writing: `updateUserSettings` changes it in place, so the next
  // `getUserSettings` sees the change.
  const settings = { recentListShortIds }
  const places$ = ObservableValue(workspaces)
  const fakes = {
    globals: { serverUrl: location.origin, appType: 'base' },
    DesktopShell: {},
    TavrikRouter: router,
    Elements: elements,
    tavrikLazyLoad: { load: async () => ({}) },
    appConfig: {
      // True for any name that begins with 'supports', such as 'supportsChats', and undefined for
      // the rest.
      get: (name: string) => name.startsWith('supports') || undefined,
      getComponent: (name: string) => name,
      // Null for 'canChatsBeDocked' too. Together with the 'supportsChats' above, this is why a
      // document with an activity in its address opens as a chat.
      getInContext: (name: string) => (name === 'EntryDetailsDialog' ? makeDetails : null),
    },
    AppRules: { isListSupportedByApp: () => true },
    SelectedOrganizationService: {
      getWorkspacesWithLists: async () =>
        workspaces.map(each => ({ ...each, lists: [{ id: 9, resourceType: 'taskList' }] })),
    },
    SharedAppLogic: { getWorkspaceName: ({ name }: { name: string }) => name },
    AuthenticationService: {
      isGuest: () => isGuest,
      isAuthenticated: () => !isGuest,
      getUserSettings: () => settings,
      updateUserSettings: async (given: object) => Object.assign(settings, given),
    },
    WorkspacesAndListsLiveCache: {
      getList: async () => list,
      // Looks at the places anew at every call, so a workspace that a test adds later is found at
      // the next attempt.
      getWorkspace: ({ shortId }: { shortId: string }) => found(peek(places$).find(each => each.shortId === shortId)),
      allWorkspaces$: places$,
      allWorkspacesById$: ObservableValue({}),
      allListsById$: ObservableValue({}),
    },
    TavrikStore: {
      isOnline$: ObservableValue(true),
      onConnectionChanged: checks.onChange,
      list: () => ({ subscribe: () => () => {} }),
      elements: () => ({ load: async () => [] }),
      entries: () => ({
        // Any entry exists, and its uuid is the ID that was asked for.
        loadEntryUsingAllId: async ({ listEntryAllId }: { listEntryAllId: string }) => ({ uuid: listEntryAllId }),
      }),
      listViews: () => ({ loadPreferred: async () => listView }),
      workspaceViews: () => ({ loadUsingAllId, loadPreferred: async () => week }),
      userViews: () => ({
        // Asks `isViewLost` at every load, so the first request can get lost and the next one come
        // through. Views of workspaces are not affected.
        loadUsingAllId: (asked: Parameters<typeof loadUsingAllId>[0]) =>
          isViewLost() ? Promise.reject(new TavrikError('NOT_AVAILABLE_OFFLINE')) : loadUsingAllId(asked),
      }),
      globalEntries: () => ({ load: async () => ({ listEntries: tasks }) }),
      setLastUsedUserView: vi.fn(),
      setLastUsedWorkspaceView: vi.fn(),
    },
  }
  for (const [name, fake] of Object.entries(fakes)) application.provide(name as never, fake as never)
  // Made before `needed`, which hands it on to the bar and the home screens.
  const urls = makeUrlService(fakes as never)
  const needed = { ...fakes, TavrikUrlService: urls } as never
  const bar = makeBarParameters(needed)
  const homeScreens = makeHomeScreenService(needed)
  application.provide('TavrikUrlService', urls).provide('TavrikTitleService', makeTitleService())
  application.provide('NavigationBarParameterService', bar).provide('HomeScreenService', homeScreens)

  // A guest has a token but no user, and it is the null user on which `forbidIfGuest` throws.
  const resolves = { isAuthenticated: () => true, authenticatedUser: () => (isGuest ? null : {}) }
  registerStates(router, application, {
    states: [...homeStates, ...listStates, ...workspaceStates],
    elements,
    resolves,
  })
  // Keeps the router from logging the refusals that the tests provoke. The promise of the
  // navigation still rejects, so a test has to expect that or catch it.
  router.stateService.defaultErrorHandler(() => {})
  const scope = applicationScope(application)
  scope.offer(RouterContext, router)
  application.provide('PageScope', scope)
  // The details of an entry appear in the outer right column, so it has to be drawn beside the
  // screen.
  show([<RouterView key="screen" />, <DockColumn key="dock" mode="outerRight" />], scope)

  showFailedStates(scope, router, application)

  // Openings and closings in one list, so that a test can check their order as well.
  const told: string[] = []
  application.get('ApplicationEventBus').on('tavrik-entry-opened', ({ listEntry }) => void told.push(listEntry.uuid))
  application.get('ApplicationEventBus').on('tavrik-entry-closed', () => void told.push('closed'))
  // Relative to where the page is: from 'index' this leads to 'index.entry', from 'workspace' to
  // 'workspace.entry'.
  const openEntry = (entryAllId: string) =>
    urls.goToEntryState({ listShortId: list.shortId, entryAllId, relativeToCurrentState: true })
  // Waits until the whole list matches, in its order. A screen that was set up twice, or another
  // one before it, makes this fail.
  const shows = (...names: string[]) => expect.poll(() => shown.map(({ name }) => name)).toEqual(names)
  // Reports a connection that was never gone, which is what a check with a good result looks like.
  const checkConnection = () => checks.triggerChange({ onLine: true })
  return { urls, bar, homeScreens, shown, shows, told, delays, openEntry, checkConnection, places$ }
}

// The last column is the uuid of the view that the bar should know. '/w/viewContainer' names no
// view and gets the preferred one, 'week'; 'missing' is refused, which ends in the empty dashboard
// and not in an error.
test.each([
  ['/w/folder', 'workspace-state-explorer', undefined],
  ['/w/groupChat', 'chat', undefined],
  ['/w/document', 'document', undefined],
  ['/w/document?activity=a1', 'chat', undefined],
  ['/w/viewContainer', 'user-calendar-view', 'week'],
  ['/w/viewContainer?v=board', 'user-kanban-view', 'board'],
  ['/w/viewContainer?v=missing', 'empty-dashboard', undefined],
  ['/u/board', 'user-kanban-view', 'board'],
  ['/f/rebrand', 'form', 'survey'],
])('%s shows the %s, and tells the bar its view', async (address, screen, view) => {
  const { urls, bar, shows } = open()
  await urls.openInAppUrl(address)
  await shows(screen)
  expect([bar.getParams().view?.uuid, bar.getParams().isUserView]).toEqual([view, address.startsWith('/u/')])
})

// The third column goes to `open`, the fourth is the key of the expected error. The navigation
// itself rejects, so nothing has to be polled.
test.each([
  ['a view that is gone', '/u/missing', {}, 'NOT_FOUND'],
  ['a personal view for a guest', '/u/board', { isGuest: true }, 'UNAUTHENTICATED'],
  ['a kind of view that this app lacks', '/u/board', { without: 'user-kanban-view' }, 'FEATURE_NOT_SUPPORTED_BY_APP'],
  ['the form of a list that has none', '/f/rebrand', { listView: aView('table', viewTypes.TABLE) }, 'NOT_FOUND'],
])('%s is refused', (_case, address, given, key) =>
  expect(open(given).urls.openInAppUrl(address)).rejects.toMatchObject({ detail: { key } }),
)

test('strangers who open a form that is closed are told so, and asked for no account', async () => {
  const { urls } = open({ isGuest: true, listView: aView('table', viewTypes.TABLE) })
  // The rejection is expected here; what counts is the page that is shown after it.
  await urls.openInAppUrl('/f/rebrand').catch(() => {})
  await expect.poll(() => document.querySelector('.tavrik-error-page')?.textContent).toContain('Not found')
})

test('what is shared with somebody who stands before its closed door opens by itself', async () => {
  const { urls, shows, places$ } = open()
  await urls.openInAppUrl('/w/late').catch(() => {})
  await expect.poll(() => document.querySelector('.tavrik-error-page')).not.toBeNull()
  // A new array with the workspace added, after the first attempt has failed with NOT_FOUND.
  // Nobody navigates again: the change of the observable has to be enough.
  places$.setValue([...workspaces, { id: 9, uuid: 'late', shortId: 'late', name: 'late', resourceType: 'document' }])
  await shows('document')
})

test('a screen whose only request got lost opens by itself, while the connection stays', async () => {
  let isLost = true
  const { urls, shows, checkConnection } = open({ isViewLost: () => isLost })
  await urls.openInAppUrl('/u/board').catch(() => {})
  await expect.poll(() => document.querySelector('.tavrik-error-page')).not.toBeNull()
  // Has to come before the check, or the second attempt would get lost as well.
  isLost = false
  checkConnection()
  await shows('user-kanban-view')
})

// The second is no JSON at all, the third is valid JSON but a list and no object. Both leave the
// form without defaults, and it opens all the same.
test.each([
  ['{"hours":3}', { hours: 3 }],
  ['{hours', {}],
  ['[3]', {}],
])('a link fills %s into a form as %j', async (json, values) => {
  const { urls, shown, shows } = open()
  await urls.openInAppUrl(
    `/f/rebrand/any-name?entry=${encodeURIComponent('{"from":"fair"}')}&entryDefaults=${encodeURIComponent(json)}`,
  )
  // Until the form is set up, `shown` is empty and there would be nothing to compare.
  await shows('form')
  expect([shown[0]?.given.entryDefaults, shown[0]?.given.entryOverwrites]).toEqual([values, { from: 'fair' }])
})

// The third column holds the parameters that must survive both the opening and the closing of an
// entry. The activity of the second case makes no chat of it, since its workspace is a container
// of views and not a document.
test.each([
  ['index', { scrollDownToWorkspaceById: 3 }, {}, 'user-dashboard'],
  ['workspace', { workspaceShortId: 'viewContainer', v: 'board', activity: 'a1' }, { v: 'board' }, 'user-kanban-view'],
  ['userView', { viewAllId: 'week', filter: { AND: {} } }, { filter: { AND: {} } }, 'user-calendar-view'],
])('beside %s one entry after the other opens, and the screen stays as it is', async (name, params, kept, screen) => {
  const { urls, shows, told, openEntry } = open()
  await urls.goToState({ name, params })
  // The second entry is opened while the first is still there, so ['b'] also shows that the first
  // made room.
  for (const entry of ['a', 'b']) {
    await openEntry(entry)
    await expect.poll(openEntries).toEqual([entry])
  }
  expect(peek(urls.state$)).toMatchObject({ name: `${name}.entry`, params: { ...kept, entryAllId: 'b' } })
  expect(document.querySelector('[dock-mode=outerRight] [data-entry]')).not.toBeNull()

  document.querySelector<HTMLElement>('[data-entry]')?.click()
  await expect.poll(() => peek(urls.state$)).toMatchObject({ name, params: kept })
  // Changing from one entry to the next closes the first before the second is told.
  expect(told).toEqual(['a', 'closed', 'b', 'closed'])
  // One item after two openings and a closing: the screen was never set up anew.
  await shows(screen)
})

test('Escape closes the entry beside a screen, except while somebody types', async () => {
  const { urls, openEntry } = open()
  await urls.goToState({ name: 'index' })
  await openEntry('a')
  await expect.poll(openEntries).toEqual(['a'])
  const field = document.createElement('input')
  document.body.append(field)
  onTestFinished(() => field.remove())
  field.focus()
  await userEvent.keyboard('{Escape}')
  // Read at once, as nothing is expected to change while the field has the focus.
  expect(peek(urls.state$).name).toBe('index.entry')

  field.blur()
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => [peek(urls.state$).name, openEntries()]).toEqual(['index', []])
})

test('details that come late or never take the place of no others, and go with their screen', async () => {
  // Catches what is reported, so that the expected error can be counted and does not reach the
  // window.
  const reported = vi.spyOn(window, 'reportError').mockImplementation(() => {})
  onTestFinished(() => reported.mockRestore())
  const { urls, told, delays, openEntry } = open()
  let arrive = () => {}
  await urls.goToState({ name: 'index' })
  // The function given to a promise runs immediately, so `arrive` is the real one from here on.
  // The delays have to be there before the entries are opened, since `makeDetails` looks them up
  // then.
  delays.slow = new Promise<void>(resolve => (arrive = resolve))
  delays.broken = delays.slow.then(() => Promise.reject(new Error('A file is missing')))
  // Goes on without waiting for any details, so two of them are still pending when 'quick' opens.
  for (const entry of ['slow', 'broken', 'quick']) await openEntry(entry)
  await expect.poll(openEntries).toEqual(['quick'])
  arrive()
  // 'broken' fails after 'slow' has arrived, so once the error is reported, the late details have
  // had their chance to appear.
  await expect.poll(() => reported.mock.calls).toEqual([[new Error('A file is missing')]])
  // 'quick' is still the last thing told: the late ones were neither opened nor closed.
  expect([openEntries(), told.at(-1)]).toEqual([['quick'], 'quick'])

  await urls.openInAppUrl('/w/folder')
  await expect.poll(openEntries).toEqual([])
  expect([peek(urls.state$).name, told.at(-1)]).toEqual(['workspace', 'closed'])
})

test('home is the dashboard until somebody chooses the lists, and the lists where there is no dashboard', async () => {
  const { urls, homeScreens, shows } = open()
  await urls.goToState({ name: 'index' })
  await shows('user-dashboard')
  // No navigation follows. The home that is open has to change by itself, which adds a second
  // screen to the list.
  await homeScreens.setUseClassHomeScreen(true)
  await shows('user-dashboard', 'home-screen')

  const other = open({ without: 'user-dashboard' })
  await other.urls.goToState({ name: 'index' })
  await other.shows('home-screen')
  expect([homeScreens, other.homeScreens].map(each => each.shouldOfferClassicHomeScreen())).toEqual([true, false])

  // Beginners have no recent lists. Without a task they get the lists, with one task the
  // dashboard; the first page above had no tasks either, but a recent list.
  for (const [tasks, screen] of [
    [[], 'home-screen'],
    [[{ uuid: 'first' }], 'user-dashboard'],
  ] as const) {
    const beginner = open({ recentListShortIds: [], tasks })
    await beginner.urls.goToState({ name: 'index' })
    await beginner.shows(screen)
  }
})
