/** What can be made, in the order in which it is offered. What has no screen in this build is not. */
import type { ComponentProps } from 'preact'
import { allIdOf, findService, ignoreCancel, joinNames, peek, type Scope, type TextKey, text } from '#client/core'
import { type DialogOptions, findDialog, type PlaceholderImage, typingFor } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { isListDatabase, isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { viewTypes } from '#shared/views/view-types'

export interface CreationOption {
  title: string
  description: string
  /** Other words by which a search finds it. */
  otherNames?: string
  image: ComponentProps<typeof PlaceholderImage>
  /** Opens the dialog that makes it, and then what was made. */
  onSelect(how: DialogOptions): Promise<void>
}

const drawingsOfViews: Readonly<Partial<Record<number, CreationOption['image']['drawing']>>> = {
  [viewTypes.USER_TODAY]: 'tasks',
  [viewTypes.USER_AGENDA]: 'tasks',
  [viewTypes.USER_ASSIGNMENTS]: 'tasks',
  [viewTypes.USER_CALENDAR]: 'calendar',
  [viewTypes.USER_KANBAN]: 'board',
  [viewTypes.USER_RESOURCE_PLANNING]: 'plan',
  [viewTypes.USER_FILES]: 'files',
}

export function getCreationOptions(scope: Scope, parent: Workspace | null): CreationOption[] {
  const [dialogs, urls, { get }] = [
    scope.service('TavrikUiDialogService'),
    scope.service('TavrikUrlService'),
    scope.service('appConfig'),
  ]
  const { getWorkspaceAndDescendents, workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  const { selectedOrganizationId$ } = scope.service('SelectedOrganizationService')
  const creationPlaces = scope.service('CreationPlacesService')

  /** Its first words may come before its screen: whoever leaves that does not wait for them. */
  function openCreated(place: { list: List } | { workspace: Workspace }, { uuid }: { uuid: string }): void {
    urls.onceLeft(urls.getResourceState(place), () => typingFor(uuid)?.drop())
    void urls.goToResourceState(place)
  }

  const ofList = (resourceType: string, description: TextKey, otherNames?: TextKey): CreationOption => ({
    title: text('LIST', { listType: resourceType }),
    description: text(description),
    ...(otherNames && { otherNames: text(otherNames) }),
    image: { resourceType: 'list', listType: resourceType },
    async onSelect(how) {
      const list = await dialogs.show(
        'CreateListDialog',
        { workspace: parent, showWorkspaces: true, opensList: true, listPrototype: { resourceType } },
        how,
      )
      if (list) openCreated({ list }, list)
    },
  })
  const places = parent ? getWorkspaceAndDescendents({ workspaceId: parent.id }) : workspaces$.getValue()
  /** For lists that are there already. */
  function ofEntry(title: TextKey, description: TextKey, takes: (list: List) => boolean): CreationOption | false {
    const workspaces = creationPlaces.getWorkspacesWithLists(
      places.map(workspace => ({ ...workspace, lists: workspace.lists?.filter(takes) })),
    )
    if (!workspaces.length) return false
    return {
      title: text(title),
      description: text(description),
      image: { resourceType: 'entry', drawing: 'entry' },
      async onSelect(how) {
        const entry = await dialogs.show('GlobalAddEntryDialog', { getWorkspacesWithLists: () => workspaces }, how)
        if (entry) void scope.service('GlobalAddEntryService').openCreatedEntry(entry)
      },
    }
  }
  const ofWorkspace = (resourceType: string, description: TextKey): CreationOption => ({
    title: parent && resourceType === 'folder' ? text('SUBFOLDER') : text('WORKSPACE', { workspaceType: resourceType }),
    description: text(description),
    image: { resourceType: 'workspace', workspaceType: resourceType },
    async onSelect(how) {
      const place = parent
        ? { parentWorkspaceId: parent.id }
        : { organizationId: creationPlaces.chooseOrganizationId() }
      const workspace = await dialogs.show(
        'CreateWorkspaceDialog',
        { workspacePrototype: { resourceType, ...place } },
        how,
      )
      if (workspace) openCreated({ workspace }, workspace)
    },
  })

  const ofFiles: CreationOption = {
    title: text('FILE'),
    description: text('UPLOAD_FILE_SUBTITLE'),
    image: { resourceType: 'workspace', drawing: 'files' },
    async onSelect(how) {
      await dialogs.show('TavrikFolderFileUploadDialog', { workspace: parent }, how)
    },
  }

  const ofForm: CreationOption = {
    title: text('CREATE.FORM'),
    description: text('CREATE_FORM_SUBTITLE'),
    otherNames: text('CREATE.FORM_OTHER_NAMES'),
    image: { resourceType: 'entry', drawing: 'form' },
    async onSelect(how) {
      const view = await dialogs.show('CreateFormViewDialog', { workspace: parent }, how)
      const list = view && (await scope.service('TavrikStore').list({ id: view.listId }).load())
      if (list) void urls.goToViewState({ listShortId: allIdOf(list), viewShortId: allIdOf(view) })
    },
  }

  const newChat = findDialog(scope, 'StartNewChatDialog')
  const ofChat: CreationOption = {
    title: text('CHAT'),
    description: text('CREATE_CHAT_SUBTITLE'),
    image: { resourceType: 'workspace', workspaceType: 'groupChat' },
    async onSelect(how) {
      await newChat?.({ organizationId: peek(selectedOrganizationId$) }, how)
        .open()
        .catch(ignoreCancel)
    },
  }

  const newView = findDialog(scope, 'CreateGlobalViewDialog')
  const ofViews = (): CreationOption[] =>
    scope
      .service('getTranslatedUserViewModes')()
      .filter(({ isSupported, canBeShared }) => isSupported && (canBeShared || !parent))
      .map(({ type, title, description }) => ({
        title,
        description,
        image: { resourceType: 'workspace', drawing: drawingsOfViews[type] ?? 'dashboard' },
        async onSelect(how) {
          const made = await newView?.({ viewType: type, parentWorkspaceId: parent?.id }, how)
            .open()
            .catch(ignoreCancel)
          if (made?.workspace) void urls.goToResourceState({ workspace: made.workspace })
          else if (made) void urls.goToUserViewState({ viewAllId: allIdOf(made.view) })
        },
      }))

  const importDialog = findDialog(scope, 'ListImportDialog')
  const importers = Object.values(findService(scope, 'TavrikListImporters') ?? {})
  const ofImport: CreationOption = {
    title: text('IMPORT'),
    description: joinNames(importers.map(({ name }) => name)),
    otherNames: text('CREATE.IMPORT_OTHER_NAMES'),
    image: { resourceType: 'list', listType: 'database' },
    async onSelect(how) {
      await importDialog?.({ workspace: parent }, how).open().catch(ignoreCancel)
    },
  }

  return [
    !parent &&
      (get('supportsProjects') || get('supportsTaskLists')) &&
      ofEntry('ENTRY', 'CREATE_TASK_SUBTITLE', isListSomeKindOfTaskList),
    get('supportsProjects') && ofList('project', 'CREATE_PROJECT_SUBTITLE', 'CREATE.PROJECT_OTHER_NAMES'),
    // A notebook brings its own.
    get('supportsTaskLists') && !get('supportsNotebooks') && ofList('taskList', 'CREATE_TASKLIST_SUBTITLE'),
    get('supportsDatabases') && ofEntry('DATABASE_ENTRY', 'CREATE_ITEM_SUBTITLE', isListDatabase),
    get('supportsDatabases') && ofList('database', 'CREATE_DATABASE_SUBTITLE', 'CREATE.DATABASE_OTHER_NAMES'),
    get('supportsFormViews') && ofForm,
    get('supportsFolders') && ofWorkspace('folder', 'CREATE_FOLDER_SUBTITLE'),
    get('supportsFolders') && ofFiles,
    !parent && get('supportsNotebooks') && ofWorkspace('notebook', 'CREATE_NOTEBOOK_SUBTITLE'),
    get('supportsDocuments') &&
      scope.service('Elements').has('tavrik-document') &&
      ofWorkspace('document', 'CREATE_DOCUMENT_SUBTITLE'),
    get('supportsChats') && !parent && newChat !== undefined && ofChat,
    ...(newView && (get('supportsViewContainers') || get('supportsUserViews')) ? ofViews() : []),
    importers.length > 0 && ofImport,
  ].filter(option => option !== false)
}
