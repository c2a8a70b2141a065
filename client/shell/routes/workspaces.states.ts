/** The screens that are not one list: a workspace, a personal view across lists, the inbox. */
import { kebabCase } from 'es-toolkit'
import { ifRefused, Scope, text } from '#client/core'
import type { Workspace } from '#contract/lists'
import { personalStates, workspaceStates } from '#contract/states'
import type { SavedView } from '#contract/views'
import { isWorkspaceChat, isWorkspaceDocument, isWorkspaceViewContainer } from '#shared/lists/resource-types'
import { type UserViewType, userViewModi } from '#shared/views/view-types'
import type { ElementName } from '../configuration/elements'
import { entryBeside } from './entry-beside'
import { findParamsOf, leaveWhenGone, selectOrganizationOf } from './opening'
import { resolvePartials } from './resolve-partials'
import { after, defineStates, type StateContext, type StateScreen } from './states'

/** A view of the type USER_CALENDAR is shown by "tavrik-user-calendar-view". */
function elementOfView({ type }: SavedView): ElementName {
  // Searches backwards, from the number of the type to its name. USER_KANBAN becomes 'user-kanban'
  // and so 'tavrik-user-kanban-view'; a type that has no name there throws.
  const [name] = Object.entries(userViewModi).find(([, each]) => each === type) ?? []
  if (!name) throw new Error(`Unkown View Type: ${type}`)
  return `tavrik-${kebabCase(name)}-view` as ElementName
}

/**
 * The order matters: a document whose chat fills the screen has to be caught as a chat before it
 * is taken for a document. A missing view counts for containers of views alone.
 */
function elementOfWorkspace(workspace: Workspace, isChat: boolean, view: SavedView | null): ElementName {
  if (isChat) return 'tavrik-chat'
  if (isWorkspaceDocument(workspace)) return 'tavrik-document'
  if (!isWorkspaceViewContainer(workspace)) return 'tavrik-workspace-state-explorer'
  return view ? elementOfView(view) : 'tavrik-empty-dashboard'
}

/**
 * The workspace as the cache has it now, or undefined once it is gone from there. `leaveWhenGone`
 * is given this to watch.
 */
const findHeld = ({ service }: StateContext, { uuid }: Workspace) =>
  service('WorkspacesAndListsLiveCache')
    .allWorkspaces$.getValue()
    .find(each => each.uuid === uuid)
/**
 * Prefers the cache, where a new name shows up, and falls back to the workspace with which the
 * state was opened.
 */
const nameOf = (context: StateContext, workspace: Workspace) =>
  context.service('SharedAppLogic').getWorkspaceName(findHeld(context, workspace) ?? workspace)
/**
 * A function, so that the text is read anew when the language changes.
 */
const inboxTitle = () => text('ROUTES.INBOX')

/** A short address of the user's view of this type. It is made when there is none. */
const shortcutTo = (viewType: UserViewType): StateScreen => ({
  params: { filter: { value: null, dynamic: true } },
  // Passes the parameters on, so an entry in the address stays open: 'userCalendar.entry' leads to
  // 'userView.entry' with the same `entryAllId`. `viewAllId` comes last so that nothing passed on
  // can replace it; the uuid serves where there is no short ID.
  async redirectTo({ service, params, transition }) {
    const { shortId, uuid } = await service('TavrikStore').userViews().loadPreferredOrCreate({ viewType })
    const state = transition.to().name?.endsWith('.entry') ? 'userView.entry' : 'userView'
    return { state, params: { ...params, viewAllId: shortId ?? uuid } }
  },
})

/**
 * The addresses come from both maps of the contract. `defineStates` looks them up by name, so a
 * state has to be called here as it is there.
 */
export default defineStates(
  { ...workspaceStates, ...personalStates },
  {
    workspace: {
      params: { openChat: { dynamic: true }, activity: { dynamic: true } },
      resolve: {
        initialWorkspace: ({ service, params }) =>
          service('WorkspacesAndListsLiveCache').getWorkspace(findParamsOf(params.workspaceShortId)),
        /** Where chats can't be docked, that of a document takes its place. */
        isFullscreenChatState: after(['initialWorkspace'], ({ service, params }, { initialWorkspace }) => {
          const { get, getInContext } = service('appConfig')
          const hasNoRoom =
            isWorkspaceDocument(initialWorkspace) && get('supportsChats') && !getInContext('canChatsBeDocked')
          // A chat always fills the screen. A document does so when it has no room for a docked
          // chat and the address asks for one, by `openChat` or `activity`.
          return isWorkspaceChat(initialWorkspace) || (hasNoRoom && Boolean(params.openChat || params.activity))
        }),
        initialView: after(['initialWorkspace'], ({ service, params }, { initialWorkspace }) => {
          // Other kinds have no views, and null keeps them from asking for any.
          if (!isWorkspaceViewContainer(initialWorkspace)) return null
          const views = service('TavrikStore').workspaceViews({ workspaceId: initialWorkspace.id })
          if (!params.v) return views.loadPreferred()
          // A view that is not found becomes null instead of failing the state, so an old link
          // still opens the workspace, with the empty dashboard.
          return views.loadUsingAllId({ viewAllId: params.v }).catch(ifRefused(null))
        }),
      },
      element: after(
        ['initialWorkspace', 'isFullscreenChatState', 'initialView'],
        (_, { initialWorkspace, isFullscreenChatState, initialView }) =>
          elementOfWorkspace(initialWorkspace, isFullscreenChatState, initialView),
      ),
      title: after(['initialWorkspace'], (context, { initialWorkspace }) => nameOf(context, initialWorkspace)),
      onEnter: after(
        ['initialWorkspace', 'initialView'],
        (context, { initialWorkspace: workspace, initialView: view }) => {
          const { service } = context
          service('NavigationBarParameterService').setParams({
            // A function and not the name itself, so that the bar can follow when the workspace is
            // renamed.
            title: () => nameOf(context, workspace),
            workspace,
            view,
          })
          // Not awaited: the screen does not wait until the choice is stored.
          if (view)
            void service('TavrikStore').setLastUsedWorkspaceView({ workspaceId: workspace.id, viewUuid: view.uuid })
          service('ApplicationEventBus').emit('tavrik-workspace-opened', { workspace })
          // Holds what lasts as long as the state. The function returned below ends it when the
          // state is left, and with it the watch for a workspace that disappears.
          const scope = new Scope('workspace state')
          scope.own(selectOrganizationOf(context, workspace))
          scope.own(leaveWhenGone(context, () => findHeld(context, workspace)))
          return () => scope.end()
        },
      ),
    },
    'workspace.entry': entryBeside,

    userView: {
      // They stay while an entry is opened beside the view.
      params: {
        filter: { value: null, dynamic: true, inherit: true },
        assignedToUserId: { value: null, squash: true, dynamic: true },
        filterByTagId: { value: null, squash: true, dynamic: true },
      },
      resolve: {
        ...resolvePartials.forbidIfGuest,
        initialView: after(['forbidIfGuest'], ({ service, params }) =>
          service('TavrikStore').userViews().loadUsingAllId({ viewAllId: params.viewAllId }),
        ),
      },
      element: after(['initialView'], (_, { initialView }) => elementOfView(initialView)),
      // The bar knows how it is called by now.
      title: after(['initialView'], ({ service }, { initialView: { uuid, name } }) => {
        // The view in the bar may have been renamed since it was resolved. The uuids are compared
        // because the bar can still hold another view, or none; then the resolved name is used.
        const { view } = service('NavigationBarParameterService').getParams()
        return view?.uuid === uuid ? view?.name : name
      }),
      onEnter: after(['initialView'], ({ service }, { initialView: view }) => {
        // `isUserView` tells the bar that this view belongs to a person and not to a workspace,
        // for which it is left out.
        service('NavigationBarParameterService').setParams({ title: view.name, view, isUserView: true })
        void service('TavrikStore').setLastUsedUserView({ viewUuid: view.uuid })
        return undefined
      }),
    },
    'userView.entry': entryBeside,
    userCalendar: shortcutTo(userViewModi.USER_CALENDAR),
    'userCalendar.entry': shortcutTo(userViewModi.USER_CALENDAR),
    userTags: shortcutTo(userViewModi.USER_TAGS),
    'userTags.entry': shortcutTo(userViewModi.USER_TAGS),
    userAssignments: shortcutTo(userViewModi.USER_ASSIGNMENTS),
    'userAssignments.entry': shortcutTo(userViewModi.USER_ASSIGNMENTS),
    userFiles: shortcutTo(userViewModi.USER_FILES),

    inbox: {
      element: 'tavrik-notification-inbox',
      resolve: resolvePartials.forbidIfGuest,
      title: inboxTitle,
      // What `onEnter` returns is taken for something to run on leaving, so `void` drops the
      // result of `setParams`.
      onEnter: ({ service }) => void service('NavigationBarParameterService').setParams({ title: inboxTitle }),
    },
  },
)
