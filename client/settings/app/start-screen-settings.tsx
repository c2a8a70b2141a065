import { component, ignoreCancel, text } from '#client/core'
import type { StartScreen } from '#client/shell'
import { ListRow, MenuToggle } from '#client/ui'
import { listResourceTypes, workspaceResourceTypes } from '#shared/constants/data-model/resources'

/** What this person wants to see first. */
export const StartScreenSettings = component('tavrikStartScreenSettings', (_, scope) => {
  const { getUserSettings, updateUserSettings } = scope.service('AuthenticationService')
  const { get } = scope.service('appConfig')
  const { lists$, workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  const dialogs = scope.service('TavrikUiDialogService')
  const { hasState } = scope.service('TavrikUrlService')
  const store = (startScreen: StartScreen | null) => void updateUserSettings({ startScreen })

  const chooseList = async (listType: (typeof listResourceTypes)['DATABASE' | 'TASK_LIST' | 'PROJECT']) => {
    const list = await dialogs.createDialog('SelectListDialog', { listType, offerCreation: false }).open()
    if (list) store({ type: 'list', listShortId: list.shortId as string })
  }
  const chooseWorkspace = async (
    workspaceType: (typeof workspaceResourceTypes)['FOLDER' | 'VIEW_CONTAINER' | 'DOCUMENT'],
  ) => {
    const workspace = await dialogs
      .createDialog('SelectWorkspaceDialog', { workspaceType, offerCreation: false })
      .open()
    if (workspace) store({ type: 'workspace', workspaceShortId: workspace.shortId as string })
  }
  const { DATABASE, TASK_LIST, PROJECT } = listResourceTypes
  const { FOLDER, VIEW_CONTAINER, DOCUMENT } = workspaceResourceTypes
  const kinds = () => [
    ...(get('supportsDatabases') ? [{ type: DATABASE, choose: () => chooseList(DATABASE) }] : []),
    ...(get('supportsTaskLists') ? [{ type: TASK_LIST, choose: () => chooseList(TASK_LIST) }] : []),
    ...(get('supportsProjects') ? [{ type: PROJECT, choose: () => chooseList(PROJECT) }] : []),
    ...(get('supportsFolders') ? [{ type: FOLDER, choose: () => chooseWorkspace(FOLDER) }] : []),
    ...(get('supportsViewContainers') ? [{ type: VIEW_CONTAINER, choose: () => chooseWorkspace(VIEW_CONTAINER) }] : []),
    ...(get('supportsDocuments') ? [{ type: DOCUMENT, choose: () => chooseWorkspace(DOCUMENT) }] : []),
  ]
  function nameScreen(screen: StartScreen | null | undefined): string {
    if (!screen) return text('APP_SETTINGS.HOME')
    if (screen.type === 'inbox') return text('ROUTES.INBOX')
    if (screen.type === 'forms') return text('FORMS_HOME.TITLE')
    const place =
      screen.type === 'list'
        ? lists$.getValue().find(({ shortId }) => shortId === screen.listShortId)
        : screen.type === 'workspace' &&
          workspaces$.getValue().find(({ shortId }) => shortId === screen.workspaceShortId)
    return place ? place.name : text('ERRORS.NOT_FOUND.NAME')
  }
  const items = () => [
    { title: text('APP_SETTINGS.HOME'), onPress: () => store(null) },
    { title: text('ROUTES.INBOX'), onPress: () => store({ type: 'inbox' }) },
    hasState('forms') && { title: text('FORMS_HOME.TITLE'), onPress: () => store({ type: 'forms' }) },
    ...kinds().map(({ type, choose }) => ({
      title: text('APP_SETTINGS.START_WITH', { type }),
      onPress: () => void choose().catch(ignoreCancel),
    })),
  ]
  return () => (
    <MenuToggle items={items} heading={text('START_SCREEN')} isAtEnd>
      <ListRow
        title={text('START_SCREEN')}
        right={nameScreen(getUserSettings().startScreen)}
        opens="dropdown"
        onPress={() => {}}
      />
    </MenuToggle>
  )
})
