/** What pages ask about lists past the store: one request each, nothing kept, nothing repeated. */
import { pick } from 'es-toolkit'
import type { Needs } from '#client/core'
import { checked } from '#contract/check'
import type { AllId, BodyOf } from '#contract/define'
import { listExport, simpleListExport } from '#contract/list-exchange'
import { type List, listFields } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import type { ParametersOf } from '#shared/utils/validate'
import { fetchExport } from './exports'
import { isUnanswered } from './unanswered'

const allId = { type: ['string', 'number'] } as const
const described = {
  template: { listAllId: allId, workspaceAllId: allId, payload: { type: 'object' } },
  list: { listAllId: allId },
  pair: { sourceListAllId: allId, targetListAllId: allId },
  export: { listId: allId, ...listExport },
  simpleExport: { listAllId: allId, ...simpleListExport },
} as const
type Input<Name extends keyof typeof described> = ParametersOf<(typeof described)[Name]>
type Import<Source extends 'trello' | 'asana' | 'mstodo' | 'wunderlist' | 'csv' | 'csv/preview'> =
  BodyOf<`POST workspaces/:workspaceAllId/lists/import/${Source}`>
type Update = BodyOf<'PUT lists/:listAllId'>

export function makeListModelService({ HttpService: http }: Needs<'HttpService'>) {
  return {
    getList: (listAllId: AllId) => http.ask('GET lists/:listAllId', { listAllId }),
    getCollapsedListPermission: ({ id }: List) =>
      http.ask('GET lists/:listAllId/collapsedListPermission', { listAllId: id }),
    getDeprecatedLists: async (): Promise<List[]> => Object.values(await http.ask('GET users/me/deprecated-lists')),
    updateList: (listAllId: AllId, update: Update) =>
      http.ask('PUT lists/:listAllId', pick(update, Object.keys(listFields) as (keyof Update)[]), { listAllId }),
    changeVisibility: (listAllId: AllId, visibility: number) =>
      http.ask('PUT lists/:listAllId/visibility', { visibility }, { listAllId }),

    getInvitesForList: (listAllId: AllId) => http.ask('GET lists/:listAllId/invites', { listAllId }),
    createInviteForList: (listAllId: AllId, invite: BodyOf<'POST lists/:listAllId/invites'>) =>
      http.ask('POST lists/:listAllId/invites', invite, { listAllId }),

    cloneListTemplate(given: Input<'template'>) {
      const { listAllId, workspaceAllId, payload } = checked(given, described.template)
      const { uuid }: { uuid?: string } = payload
      const clone = () =>
        http.ask('POST clone/template/list/:listAllId/workspace/:workspaceAllId', payload, {
          listAllId,
          workspaceAllId,
        })
      // Where no answer came, the copy may be there all the same. The server makes one for each uuid.
      return clone().catch(async error => {
        if (!uuid || !isUnanswered(error)) throw error
        return clone().catch(refusal => {
          if (TavrikError.from(refusal).key !== 'RESOURCE_ALREADY_EXISTS') throw refusal
          return http.ask('GET lists/:listAllId', { listAllId: uuid })
        })
      })
    },
    getLastTargetList: (given: Input<'list'>) =>
      http.ask('GET lists/:listAllId/lastTargetList', checked(given, described.list)),
    getListElementMapSuggestions(given: Input<'pair'>) {
      const { sourceListAllId: listAllId, targetListAllId } = checked(given, described.pair)
      return http.ask('GET lists/:listAllId/elementMappingSuggestions/:targetListAllId', { listAllId, targetListAllId })
    },

    importTrello: (workspaceAllId: AllId, options: Import<'trello'>) =>
      http.ask('POST workspaces/:workspaceAllId/lists/import/trello', options, { workspaceAllId }),
    importWunderlistLists: (workspaceAllId: AllId, options: Import<'wunderlist'>) =>
      http.ask('POST workspaces/:workspaceAllId/lists/import/wunderlist', options, { workspaceAllId }),
    importWunderlistFolders: (options: Import<'wunderlist'>) => http.ask('POST workspaces/import/wunderlist', options),
    importAsana: (workspaceAllId: AllId, options: Import<'asana'>) =>
      http.ask('POST workspaces/:workspaceAllId/lists/import/asana', options, { workspaceAllId }),
    importMSTodoFolders: (workspaceAllId: AllId, options: Import<'mstodo'>) =>
      http.ask('POST workspaces/:workspaceAllId/lists/import/mstodo', options, { workspaceAllId }),
    importMSTodoGroups: (options: BodyOf<'POST workspaces/import/mstodo'>) =>
      http.ask('POST workspaces/import/mstodo', options),
    importCsv: (workspaceAllId: AllId, options: Import<'csv'>) =>
      http.ask('POST workspaces/:workspaceAllId/lists/import/csv', options, { workspaceAllId }),
    previewCsv: (workspaceAllId: AllId, options: Import<'csv/preview'>) =>
      http.ask('POST workspaces/:workspaceAllId/lists/import/csv/preview', options, { workspaceAllId }),

    /** As "pdf" it answers with the bytes. */
    exportList(given: Input<'export'>, { signal }: { signal?: AbortSignal } = {}): Promise<unknown> {
      const { listId, orderBy, ...values } = checked(given, described.export)
      const query = { ...values, orderBy: orderBy && JSON.stringify(orderBy) }
      return fetchExport(http, 'GET lists/:listAllId/export', { listAllId: listId }, query, {
        asBytes: values.exportFormat === 'pdf',
        signal,
      })
    },
    /** As "pdf" it answers with the bytes, as "plain" with one text. */
    exportListSimple(given: Input<'simpleExport'>): Promise<unknown> {
      const { listAllId, ...values } = checked(given, described.simpleExport)
      const answer = fetchExport(http, 'GET lists/:listAllId/simple-export', { listAllId }, values, {
        asBytes: values.exportFormat === 'pdf',
      })
      return values.exportFormat === 'plain' ? answer.then(exported => (exported as { plain: string }).plain) : answer
    },
  }
}

declare module '#client/core' {
  interface Services {
    ListModelService: ListModelService
  }
}
export interface ListModelService extends ReturnType<typeof makeListModelService> {}
