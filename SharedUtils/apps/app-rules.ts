/**
 * One client is built as several apps. Each shows, makes and converts the workspaces and lists that it knows how to
 * handle, and each workspace and list belongs to one of them.
 */
import type { List, Workspace } from '#contract/lists'
import {
  type ListResourceType,
  listResourceTypes,
  type WorkspaceResourceType,
  workspaceResourceTypes,
} from '../constants/data-model/resources'
import {
  isWorkspaceFolder,
  isWorkspaceNotebook,
  isWorkspaceSomeKindOfFolder,
  type WithType,
} from '../lists/resource-types'
import { type AppType, apps } from './apps'

const { VIEW_CONTAINER, AGENCY, DOCUMENT, NOTEBOOK, GROUP_CHAT, PRIVATE_CHAT, FOLDER } = workspaceResourceTypes
const { TASK_LIST, PROJECT, APPLICATIONS, CANDIDATES, JOBS, CLIENTS, CONTACTS, NOTES_LIST, DATABASE } =
  listResourceTypes

/** The first of each is what the app makes where nobody chose a kind, and what its texts speak of. */
const supportedTypes: Readonly<
  Record<AppType, { workspaces: readonly WorkspaceResourceType[]; lists: readonly ListResourceType[] }>
> = {
  base: {
    workspaces: [FOLDER, VIEW_CONTAINER, DOCUMENT, GROUP_CHAT, PRIVATE_CHAT],
    lists: [DATABASE, TASK_LIST, PROJECT],
  },
  todos: { workspaces: [FOLDER], lists: [TASK_LIST] },
  chat: { workspaces: [GROUP_CHAT, PRIVATE_CHAT], lists: [TASK_LIST] },
  quillbrook: { workspaces: [NOTEBOOK], lists: [NOTES_LIST, TASK_LIST] },
  forms: { workspaces: [FOLDER], lists: [DATABASE] },
  recruiting: { workspaces: [AGENCY], lists: [JOBS, APPLICATIONS, CANDIDATES, CLIENTS, CONTACTS] },
}

type AppResource = Pick<List | Workspace, 'resourceType' | 'ownerAppType'>

export const getResourceOwner = ({ ownerAppType }: Pick<AppResource, 'ownerAppType'>): AppType =>
  ownerAppType ?? apps.base.type
export const isAppResourceOwner = ({
  appType,
  resource,
}: {
  appType: AppType
  resource: Pick<AppResource, 'ownerAppType'>
}): boolean => getResourceOwner(resource) === appType

const includes = (types: readonly string[], type: string) => types.includes(type)
export const isWorkspaceTypeSupportedByApp = ({
  appType,
  workspaceType,
}: {
  appType: AppType
  workspaceType: string
}): boolean => includes(supportedTypes[appType].workspaces, workspaceType)
export const isWorkspaceSupportedByApp = ({ appType, workspace }: { appType: AppType; workspace: WithType }): boolean =>
  isWorkspaceTypeSupportedByApp({ appType, workspaceType: workspace.resourceType })
export const isListSupportedByApp = ({ appType, list }: { appType: AppType; list: WithType }): boolean =>
  includes(supportedTypes[appType].lists, list.resourceType)

export const getDefaultWorkspaceType = (appType: AppType) =>
  supportedTypes[appType].workspaces[0] as WorkspaceResourceType
export const getDefaultListType = (appType: AppType) => supportedTypes[appType].lists[0] as ListResourceType

/** What people see of their workspaces in an app, and of the lists in them. */
export function filterWorkspacesWithListsForApp<W extends Workspace>({
  appType,
  workspaces,
}: {
  appType: AppType
  workspaces: readonly W[] | null | undefined
}): readonly W[] {
  if (!workspaces) return []
  if (appType === 'quillbrook') return workspaces.filter(isWorkspaceNotebook)
  const isSupported = (workspace: W) => isWorkspaceSupportedByApp({ appType, workspace })
  const parentIds = new Set(workspaces.filter(isSupported).map(({ parentWorkspaceId }) => parentWorkspaceId))

  return workspaces.flatMap(workspace => {
    if (!isWorkspaceSomeKindOfFolder(workspace)) return isSupported(workspace) ? [workspace] : []
    const lists = (workspace.lists ?? []).filter(list => isListSupportedByApp({ appType, list }))
    const hasWorkspaces = isWorkspaceFolder(workspace) && workspace.id !== undefined && parentIds.has(workspace.id)
    return lists.length > 0 || hasWorkspaces || isAppResourceOwner({ appType, resource: workspace })
      ? [{ ...workspace, lists }]
      : []
  })
}

/** These differ only in what their fields are for. The others are bound to the lists around them. */
const convertibleTypes: readonly ListResourceType[] = [TASK_LIST, PROJECT, DATABASE]
/** Its own kind included: converting to it gives the fields other parts. */
export const getMigratableListTypes = ({ resourceType }: WithType): readonly ListResourceType[] =>
  includes(convertibleTypes, resourceType) ? convertibleTypes : []
export const getMigratableListTypesForApp = ({
  appType,
  list,
}: {
  appType: AppType
  list: WithType
}): ListResourceType[] =>
  getMigratableListTypes(list).filter(resourceType => isListSupportedByApp({ appType, list: { resourceType } }))
export const canMigrateListTypeForApp = ({
  listType,
  ...question
}: {
  appType: AppType
  list: WithType
  listType: string
}): boolean => includes(getMigratableListTypesForApp(question), listType)

/** Everything can only go to the base app, and nothing leaves an app whose resources hang together. */
const canLeaveFor = (targetAppType: AppType, resource: AppResource) =>
  targetAppType === 'base' && !['base', 'quillbrook', 'recruiting'].includes(getResourceOwner(resource))
export const canTransferListToApp = ({ list, targetAppType }: { list: AppResource; targetAppType: AppType }): boolean =>
  canLeaveFor(targetAppType, list) && isListSupportedByApp({ appType: targetAppType, list })
export const canTransferWorkspaceToApp = ({
  workspace,
  targetAppType,
}: {
  workspace: AppResource
  targetAppType: AppType
}): boolean => canLeaveFor(targetAppType, workspace) && isWorkspaceSupportedByApp({ appType: targetAppType, workspace })

/** What texts call the entries of a list. Entries of a database are whatever its people say they are. */
const entryTypes: { readonly [Type in ListResourceType]?: string } = {
  taskList: 'task',
  project: 'task',
  applications: 'application',
  candidates: 'candidate',
  jobs: 'job',
  clients: 'client',
  contacts: 'contact',
  notesList: 'note',
}
const genericEntryType = 'entry'
export const getEntryTranslateType = (listType: string): string =>
  entryTypes[listType as ListResourceType] ?? genericEntryType

export interface TranslateValues {
  workspace?: string
  workspaceType: string
  list?: string
  listType: string
  entryType: string
  entryName?: string
  entryNamePlural?: string
}
/** What a text needs to know to name a workspace, a list and its entries by the right words. */
export function getTranslateValues({
  workspace,
  list,
  appType = 'base',
}: {
  workspace?: Pick<Workspace, 'name' | 'resourceType'> | null
  list?: Pick<List, 'name' | 'resourceType' | 'itemName' | 'itemNamePlural'> | null
  appType?: AppType
} = {}): TranslateValues {
  const listType = list?.resourceType ?? getDefaultListType(appType)
  const values = {
    ...(workspace && { workspace: workspace.name }),
    ...(list && { list: list.name }),
    workspaceType: workspace?.resourceType ?? getDefaultWorkspaceType(appType),
    listType,
  }
  const entryType = entryTypes[listType as ListResourceType]
  if (entryType) return { ...values, entryType }
  if (list?.itemName && list.itemNamePlural)
    return { ...values, entryType: 'custom', entryName: list.itemName, entryNamePlural: list.itemNamePlural }
  return { ...values, entryType: appType === 'todos' || appType === 'chat' ? 'task' : genericEntryType }
}

/** The name under which a device opens the app of that host: letters only, without the last label. */
export const getAppProtocolFromHostname = (hostname: string): string =>
  hostname
    .toLowerCase()
    .replace(/\.[^.]*$/, '')
    .replace(/[^a-z]/g, '')
