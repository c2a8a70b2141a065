/** `TrelloService`: the connection with somebody's boards at Trello, and their import. */
import { type Needs, text } from '#client/core'
import { openGrantWindow } from '#client/dialogs'
import { describeError } from '#client/shell'
import type { AllId } from '#contract/define'
import type { TrelloBoard, TrelloData } from '#contract/list-exchange'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { askOutside } from './ask-outside'

export interface ChoosableBoard extends Pick<TrelloBoard, 'id' | 'name' | 'idOrganization'> {
  /** Of the list that it becomes, however often that is tried. */
  uuid: string
  organization: { id: string; name: string } | null
  /** What was made of it before. */
  existingLists: TrelloData['existingListsByBoardId'][string]
}

export const trelloNeeds = [
  'AuthenticationService',
  'HttpService',
  'ListModelService',
  'TavrikConfirmService',
  'TavrikUrlService',
  'ToastService',
  'globals',
  'showSpinnerForListImport',
] as const

export function makeTrelloService(needed: Needs<(typeof trelloNeeds)[number]>) {
  const { AuthenticationService, HttpService, ListModelService, TavrikUrlService, ToastService, globals } = needed
  const { address = '', loginAddress = address, key = '' } = globals.services.trello ?? {}
  const readToken = async () => (await AuthenticationService.loadConnectors()).trello_token ?? ''

  async function checkTrelloToken(): Promise<boolean> {
    try {
      const token = await readToken()
      if (!token) return false
      await askOutside(`${address}/1/members/me${TavrikUrlService.stringifyQuery({ token, key })}`)
      return true
    } catch {
      return false
    }
  }

  async function openTrelloPopup(): Promise<void> {
    const query = {
      scope: 'read',
      name: 'Tavrik',
      expiration: '30days',
      response_type: 'token',
      callback_method: 'postMessage',
      return_url: TavrikUrlService.getAbsolutePath('trello'),
      key,
    }
    const token = await openGrantWindow(needed.TavrikConfirmService, 'Trello', {
      url: `${loginAddress}/1/authorize${TavrikUrlService.stringifyQuery(query)}`,
      name: 'trello',
      origin: new URL(loginAddress).origin,
    })
    if (typeof token !== 'string' || !token) throw new Error('No token sent from Trello!')
    await AuthenticationService.changeConnectors({ trello_token: token })
  }

  async function getTrelloBoards(): Promise<ChoosableBoard[]> {
    try {
      if (!(await checkTrelloToken())) await openTrelloPopup()
      const data = await HttpService.ask('GET imports/trello/data', { trelloToken: await readToken() })
      return data.boards.map(({ id, name, idOrganization, organization }) => ({
        id,
        name,
        idOrganization,
        uuid: createUUID(),
        organization: organization
          ? { id: organization.id, name: organization.displayName || organization.name }
          : null,
        existingLists: data.existingListsByBoardId[id] ?? [],
      }))
    } catch (error) {
      ToastService.create({ type: 'error', title: text('TRELLO_IMPORT.CONNECTING_FAILED'), showOkayButton: true })
      throw error
    }
  }

  async function importTrello(workspaceAllId: AllId, boards: readonly ChoosableBoard[]): Promise<void> {
    const trelloBoards = boards.map(({ id, name, idOrganization, uuid }) => ({ id, name, idOrganization, uuid }))
    try {
      await ListModelService.importTrello(workspaceAllId, { trelloToken: await readToken(), trelloBoards })
    } catch (reason) {
      const error = TavrikError.from(reason)
      ToastService.create({ type: 'error', title: describeError(error), showOkayButton: true })
      throw error
    }
    needed.showSpinnerForListImport({ title: 'Trello', uuidsToWaitFor: trelloBoards.map(({ uuid }) => uuid) })
  }

  return { checkTrelloToken, openTrelloPopup, getTrelloBoards, importTrello }
}

export interface TrelloService extends ReturnType<typeof makeTrelloService> {}
declare module '#client/core' {
  interface Services {
    TrelloService: TrelloService
  }
}
