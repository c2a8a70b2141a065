/**
 * What brings the content of lists elsewhere, or here from elsewhere: templates, imports and exports. Pages ask for
 * these past the store.
 */
import type { Activity } from '#contract/activities'
import { largeBody, requests, string, type } from '#contract/define'
import { isFilter, type ListEntry, orderBy } from '#contract/entries'
import { cloning, type ElementData, type List, type ListElement, type Workspace } from '#contract/lists'
import { isAmong, optionalFlag } from '#contract/place-values'
import { allIds, anyJson, isUuid, name, optionalUuid } from '#contract/values'
import type { FieldTypeName } from '#shared/elements/element-categories'
import type { ErrorRecord } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import type { Descriptions } from '#shared/utils/validate'

export interface ElementMapSuggestions {
  /** By the uuid of each field here, that of the field there which gets its values. */
  suggestionsMap: Record<string, string | null>
  /** When this person last moved entries with it; absent for one that is only guessed. */
  suggestionsMap_updated_at?: string
  sourceListElements: ListElement[]
  targetListElements: ListElement[]
}

type ExportedListKey = 'uuid' | 'name' | 'description' | 'resourceType' | 'created_at'
/** What one person sees of a list. Comments stand oldest first, and name their entry in `listEntryUUID`. */
export interface ExportedList {
  list: Pick<List, ExportedListKey>
  elements: readonly ListElement[]
  entries: ListEntry[]
  comments?: Activity[]
  recurrenceRules?: RecurrenceRule[]
}
export interface ExportedWorkspace {
  workspace: Pick<Workspace, ExportedListKey>
  comments?: Activity[]
  lists: ExportedList[]
  workspaces: ExportedWorkspace[]
}
/** Every value as people read it. `checked` only for tasks. */
export interface SimpleExport {
  name: string
  entries: {
    title: string
    checked?: boolean
    fields: { name: string; text: string }[]
    checklists: NonNullable<ListEntry['checklists']>
  }[]
}

export interface CsvPreview {
  name: string
  /** The one that was used, also where it was to be found out. */
  delimiter: string
  /** One that `isChecklists` becomes the checklists of the entries instead of a field. */
  columns: {
    name: string
    elementcategoryName: FieldTypeName
    elementData: ElementData
    isPrimary: boolean
    isChecklists: boolean
  }[]
  /** The first rows: numbers as such, dates as entries hold them, with " - " before an end, null for an empty cell. */
  rows: (string | number | boolean | null)[][]
  rowCount: number
}

/** Nobody else is answered while a file is read or a PDF is laid out. */
export const exchangeLimits = {
  rows: 20_000,
  columns: 200,
  cells: 400_000,
  lists: 200,
  previewRows: 20,
  printedEntries: 2000,
  printedCharacters: 1_000_000,
}

const optionalString = { type: ['string', 'absent'] } as const
const optionalIds = { ...allIds, type: ['array', 'absent'] } as const
const filter = { type: ['object', 'null', 'absent'], isAnyJson: true, customCheck: isFilter } as const
const isDelimiter = (given: string) => /^[^"\r\n\uFEFF]$/.test(given)
const on = { type: 'boolean', default: true } as const
const off = { type: 'boolean', default: false } as const

export const workspaceExport = { exportFormat: string, includeDeprecatedEntries: off, includeComments: on } as const
export const listExport = {
  ...workspaceExport,
  filter,
  dateFormat: string,
  includeRichText: on,
  includeChecklists: on,
  /** The rule by which an entry repeats. */
  includeRecurrences: off,
  quoted: off,
  delimiter: { type: 'string', default: ',', customCheck: isDelimiter },
  elementOrder: optionalIds,
  hiddenElements: optionalIds,
  orderBy,
} as const
export const simpleListExport = {
  showTaskCheckbox: on,
  dateFormat: optionalString,
  filter,
  orderBy: { ...orderBy, type: ['array', 'absent'], default: undefined },
  includedElementIds: optionalIds,
  includeChecklists: optionalFlag,
  /** Between several values of one field. */
  delimiter: optionalString,
  exportFormat: optionalString,
} as const

const csvFile = {
  importMethod: { ...optionalString, customCheck: isAmong(['csv']) },
  csvString: string,
  delimiter: {
    type: 'string',
    default: 'automatic',
    customCheck: (given: string) => given === 'automatic' || isDelimiter(given),
  },
  shouldUseFirstRowAsHeader: on,
  /** The place of the column by which entries are called, among those of the preview. Else the file says it best. */
  titleColumn: { type: ['number', 'null', 'absent'] },
} as const
/** The lists of the export file, as they stand there. One with a `uuid` becomes the list of that uuid. */
const wunderlistFile = { wunderlistData: { type: 'array', items: anyJson, max: exchangeLimits.lists } } as const

/** What the other service has handed out: whoever holds it reads there as this person. */
const serviceToken = { type: 'string', isSecret: true, max: 10_000 } as const
/** What is to be fetched over there, and the uuid of the list that it becomes here. */
const outsideId = { type: 'string', customCheck: (id: string) => /^[\w=-]{1,500}$/.test(id) } as const
const newUuid = { type: 'string', customCheck: isUuid } as const
const listOf = <const D extends Descriptions>(fields: D) =>
  ({ type: 'array', max: exchangeLimits.lists, items: { type: 'object', fields } }) as const
const fromTrello = { trelloToken: serviceToken, trelloBoards: listOf({ id: outsideId, uuid: newUuid }) } as const
const fromAsana = { asanaToken: serviceToken, asanaProjects: listOf({ gid: outsideId, uuid: newUuid }) } as const
const folders = listOf({ id: outsideId, uuid: newUuid })
const fromMSTodo = { token: serviceToken, includeCompletedTasks: off } as const
/** Of each becomes a workspace. */
const groups = listOf({ name, uuid: newUuid, folders })

export interface TrelloBoard {
  id: string
  name: string
  idOrganization: string | null
  organization?: { id: string; name: string; displayName: string }
}
export interface TrelloData {
  boards: TrelloBoard[]
  /** Those that this person sees, by the board from which they were imported. */
  existingListsByBoardId: Record<string, Pick<List, 'shortId' | 'name' | 'created_at'>[]>
}
export interface MSTodoGroup {
  id: string
  name: string
  folders: { id: string; name: string }[]
}

export interface FailedImport {
  /** The list that was to come of it. */
  uuid: string
  error: ErrorRecord
}

export const listExchangeRequests = requests({
  /** What the person may do there, whichever access it comes from. */
  'GET lists/:listAllId/collapsedListPermission': {
    isOpenToGuests: true,
    answer: type<{ roleId: string; permissions: readonly Permission[] }>(),
  },
  /** Where this person last moved or copied entries of this list. */
  'GET lists/:listAllId/lastTargetList': { answer: type<List | null>() },
  'GET lists/:listAllId/elementMappingSuggestions/:targetListAllId': { answer: type<ElementMapSuggestions>() },
  'POST clone/template/list/:listAllId/workspace/:workspaceAllId': { body: cloning, answer: type<List>() },
  'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId': {
    /** With the `uuid` of an earlier request nothing is copied again: the answer holds what that one has made. */
    body: { cloneEntries: optionalFlag, uuid: optionalUuid },
    answer: type<Workspace & { lists: List[] }>(),
  },

  /**
   * The imports from other services answer when the lists are there. They are filled after that: see `isBuilding`. A list
   * that an earlier request has made under the same uuid is not made again.
   */
  /** Why the latest imports of this person failed behind their answers. */
  'GET imports/failures': { answer: type<FailedImport[]>() },
  'POST workspaces/:workspaceAllId/lists/import/trello': { body: fromTrello, answer: type<{ lists: List[] }>() },
  'GET imports/trello/data': { query: { trelloToken: serviceToken }, answer: type<TrelloData>() },
  'POST workspaces/:workspaceAllId/lists/import/wunderlist': {
    ...largeBody,
    body: wunderlistFile,
    answer: type<{ lists: List[] }>(),
  },
  'POST workspaces/:workspaceAllId/lists/import/asana': { body: fromAsana, answer: type<{ lists: List[] }>() },
  'POST workspaces/:workspaceAllId/lists/import/mstodo': { body: { ...fromMSTodo, folders }, answer: type<List[]>() },
  'GET imports/mstodo/data': { query: { token: serviceToken }, answer: type<MSTodoGroup[]>() },
  /** `list` holds `name`, `uuid` and `resourceType`. */
  'POST workspaces/:workspaceAllId/lists/import/csv': {
    ...largeBody,
    body: { ...csvFile, list: anyJson },
    answer: type<{ list: List }>(),
  },
  'POST workspaces/:workspaceAllId/lists/import/csv/preview': {
    ...largeBody,
    body: { ...csvFile, name: { type: ['string', 'null', 'absent'] } },
    answer: type<CsvPreview>(),
  },
  /** A workspace for each folder. */
  'POST workspaces/import/wunderlist': {
    ...largeBody,
    body: wunderlistFile,
    answer: type<{ workspaces: Workspace[]; lists: List[] }>(),
  },
  'POST workspaces/import/mstodo': { body: { ...fromMSTodo, groups }, answer: type<Workspace[]>() },
  /** As "pdf" these two answer with the bytes. */
  'GET lists/:listAllId/export': { query: listExport, answer: type<{ string: string } | ExportedList>() },
  'GET lists/:listAllId/simple-export': { query: simpleListExport, answer: type<{ plain: string } | SimpleExport>() },
  'GET workspaces/:workspaceAllId/export': { query: workspaceExport, answer: type<ExportedWorkspace>() },
})

declare module '#contract/define' {
  interface Requests extends ListExchangeRequests {}
}
type ListExchangeRequests = typeof listExchangeRequests
