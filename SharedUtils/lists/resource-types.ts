/** What kind of workspace or list a record is, and what part it plays where it lies. */
import type { List, Workspace } from '#contract/lists'
import {
  type ListResourceType,
  listResourceTypes,
  type WorkspaceResourceType,
  workspaceResourceTypes,
} from '../constants/data-model/resources'

export type WithType = Pick<List | Workspace, 'resourceType'>

export const getResourceType = ({ resourceType }: WithType): string => resourceType

const isOfType =
  (...types: readonly (ListResourceType | WorkspaceResourceType)[]) =>
  ({ resourceType }: WithType): boolean =>
    (types as readonly string[]).includes(resourceType)

const { VIEW_CONTAINER, AGENCY, DOCUMENT, NOTEBOOK, GROUP_CHAT, PRIVATE_CHAT, FOLDER } = workspaceResourceTypes
export const isWorkspaceFolder = isOfType(FOLDER)
export const isWorkspaceAgency = isOfType(AGENCY)
export const isWorkspaceNotebook = isOfType(NOTEBOOK)
export const isWorkspaceDocument = isOfType(DOCUMENT)
export const isWorkspaceViewContainer = isOfType(VIEW_CONTAINER)
export const isWorkspaceGroupChat = isOfType(GROUP_CHAT)
export const isWorkspacePrivateChat = isOfType(PRIVATE_CHAT)
export const isWorkspaceChat = isOfType(GROUP_CHAT, PRIVATE_CHAT)
/** Its lists are what it is there for. Chats and notebooks hold lists, too, but show without any. */
export const isWorkspaceSomeKindOfFolder = isOfType(FOLDER, AGENCY)

const { TASK_LIST, PROJECT, DATABASE, NOTES_LIST, APPLICATIONS, CANDIDATES, JOBS, CLIENTS, CONTACTS } =
  listResourceTypes
export const isListTaskList = isOfType(TASK_LIST)
export const isListProject = isOfType(PROJECT)
export const isListSomeKindOfTaskList = isOfType(TASK_LIST, PROJECT)
export const isListDatabase = isOfType(DATABASE)
export const isListNotesList = isOfType(NOTES_LIST)
export const isListSomeKindOfAgencyList = isOfType(JOBS, APPLICATIONS, CANDIDATES, CLIENTS, CONTACTS)
/** Every chat has one, for what people promise there. */
export const isListTaskListOfChat = ({ list, workspace }: { list: WithType; workspace: WithType }): boolean =>
  isListTaskList(list) && isWorkspaceChat(workspace)
