/** What brings the content of lists elsewhere, or here from elsewhere: templates, imports and exports. Pages ask for these past the store. */
import { requests, string, type } from '#contract/define'
import { cloning, type List, type ListElement, type Workspace } from '#contract/lists'
import { optionalFlag } from '#contract/place-values'
import type { Permission } from '#shared/roles'

export interface ElementMapSuggestions {
  /** By the uuid of each field here, that of the field there which gets its values. */
  suggestionsMap: Record<string, string | null>
  /** When this person last moved entries with it; absent for one that is only guessed. */
  suggestionsMap_updated_at?: string
  sourceListElements: ListElement[]
  targetListElements: ListElement[]
}

const optionalString = { type: ['string', 'absent'] } as const
const optionalArray = { type: ['array', 'absent'] } as const
const filter = { type: ['object', 'null', 'absent'] } as const
const on = { type: 'boolean', default: true } as const
const off = { type: 'boolean', default: false } as const

export const workspaceExport = { exportFormat: string, includeDeprecatedEntries: off, includeComments: on } as const
export const listExport = {
  ...workspaceExport,
  filter,
  dateFormat: string,
  includeRichText: on,
  includeChecklists: on,
  quoted: off,
  delimiter: { type: 'string', default: ',' },
  elementOrder: optionalArray,
  hiddenElements: optionalArray,
  orderBy: { type: ['array', 'object', 'null'], default: null },
} as const
export const simpleListExport = {
  showTaskCheckbox: on,
  dateFormat: optionalString,
  filter,
  orderBy: optionalArray,
  includedElementIds: optionalArray,
  includeChecklists: optionalFlag,
  delimiter: optionalString,
  exportFormat: optionalString,
} as const

/** What each source needs to be told, and what comes of it, is its importer's to say. */
const importing = { anyBody: type<object>(), answer: type<unknown>() }

export const listExchangeRequests = requests({
  /** What the person may do there, whichever access it comes from. */
  'GET lists/:listAllId/collapsedListPermission': { isOpenToGuests: true, answer: type<{ roleId: string; permissions: readonly Permission[] }>() },
  /** Where this person last moved or copied entries of this list. */
  'GET lists/:listAllId/lastTargetList': { answer: type<List | null>() },
  'GET lists/:listAllId/elementMappingSuggestions/:targetListAllId': { answer: type<ElementMapSuggestions>() },
  'POST clone/template/list/:listAllId/workspace/:workspaceAllId': { body: cloning, answer: type<List>() },
  'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId': {
    body: { cloneEntries: optionalFlag },
    answer: type<Workspace & { lists: List[] }>(),
  },

  'POST workspaces/:workspaceAllId/lists/import/trello': importing,
  'POST workspaces/:workspaceAllId/lists/import/wunderlist': importing,
  'POST workspaces/:workspaceAllId/lists/import/asana': importing,
  'POST workspaces/:workspaceAllId/lists/import/mstodo': importing,
  'POST workspaces/:workspaceAllId/lists/import/csv': importing,
  'POST workspaces/:workspaceAllId/lists/import/csv/preview': importing,
  'POST workspaces/import/wunderlist': importing,
  'POST workspaces/import/mstodo': importing,
  /** As "pdf" these two answer with the bytes. */
  'GET lists/:listAllId/export': { query: listExport, answer: type<unknown>() },
  'GET lists/:listAllId/simple-export': { query: simpleListExport, answer: type<unknown>() },
  'GET workspaces/:workspaceAllId/export': { query: workspaceExport, answer: type<unknown>() },
})

declare module '#contract/define' {
  interface Requests extends ListExchangeRequests {}
}
type ListExchangeRequests = typeof listExchangeRequests
