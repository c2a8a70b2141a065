/**
 * Which dialog opens for a purpose. While no file holds the dialog there is no answer, and what would lead to it is not
 * offered.
 */
import { type Observable, peek } from '#client/core'
import type { Dialog, DialogName } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import type { AppConfigProvider } from '../app-config'
import type { SharePayload } from './share-handler'

/** Opens nothing yet: the caller does, or a toggle. */
export type DialogFactory = (input?: object) => Promise<Dialog<unknown>>

const ownDialogs = [
  'HelpDialog',
  'MSTeamsTabConfigDialog',
  'NotificationSettingsDialog',
  'GlobalAddEntryDialog',
  'ShortcutsDialog',
  'PublishListDialog',
  'SelectListDialog',
  'InstallAppDialog',
] as const
/** Without an answer whoever asks for these takes their own. */
type Replaceable = 'NavigationDialog' | 'WorkspaceSettingsDialog' | 'ListDialog' | 'ListSettingsDialog'
type DialogHooks = Record<(typeof ownDialogs)[number] | Replaceable, () => DialogFactory>

declare module '#client/shell' {
  interface Hooks extends DialogHooks {
    getCreateEntryDialogForList: (context: {
      list$: Observable<List>
      listElements$: Observable<readonly ListElement[]>
      entryPrototype?: object
    }) => Promise<Dialog<unknown>> | null
    /** Takes what another app of the phone shares with this one. */
    mobileShareHandler: () => ((payload: SharePayload) => void) | null
  }
}

export function answerWithDialogs({ setInContext }: AppConfigProvider, hasDialog: (name: DialogName) => boolean): void {
  for (const name of ownDialogs.filter(hasDialog)) {
    setInContext(name, ['TavrikUiDialogService'], ({ TavrikUiDialogService }) => async input => {
      return TavrikUiDialogService.createDialog(name, input as never)
    })
  }

  setInContext(
    'getCreateEntryDialogForList',
    ['appConfig', 'TavrikStore', 'TavrikUiDialogService'],
    ({ appConfig, TavrikStore, TavrikUiDialogService }, { list$, listElements$, entryPrototype = {} }) => {
      const list = peek(list$)
      const makeUsual = () => {
        const makeDialog = appConfig.getInContext('GlobalAddEntryDialog')
        const getListEntryDefaults = () => entryPrototype
        return makeDialog?.({ selectedList: list, showListSelection: false, getListEntryDefaults }) ?? null
      }
      const formViewUuid = list.settings?.createEntriesUsingFormViewUUID
      if (typeof formViewUuid !== 'string' || !hasDialog('FormEntryDialog')) return makeUsual()
      const makeForm = async () => {
        await TavrikStore.listView({ listId: list.id, uuid: formViewUuid }).load()
        const input = { list, listElements: peek(listElements$), formViewUuid, entryPrototype }
        return TavrikUiDialogService.createDialog('FormEntryDialog' as DialogName, input as never) as Dialog<unknown>
      }
      // The form may be gone by now.
      return makeForm().catch(error => {
        console.error('getCreateEntryDialogForList failed', error)
        return makeUsual() as Promise<Dialog<unknown>>
      })
    },
  )

  setInContext(
    'mobileShareHandler',
    ['appConfig', 'AuthenticationService', 'WorkspacesAndListsLiveCache', 'TavrikUrlService'],
    services => {
      const makeDialog = services.appConfig.getInContext('GlobalAddEntryDialog')
      if (!makeDialog) return null
      const handler = import('./share-handler').then(({ makeShareHandler }) => makeShareHandler(makeDialog, services))
      return payload => void handler.then(take => take(payload))
    },
  )
}
