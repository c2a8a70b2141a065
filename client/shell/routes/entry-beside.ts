/** The state `….entry` of a screen that shows several lists: the details of one entry, docked beside it. */
import { carryOut, peek } from '#client/core'
import type { Dialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { closeOnEscape, leaveClosedEntry } from './closed-entry'
import { findParamsOf } from './opening'
import { after, type StateScreen } from './states'

declare module '#client/shell' {
  interface Hooks {
    /** Makes the dialog. Where a product has none, the address of an entry leads into its list. */
    EntryDetailsDialog: () => (entry: { list: List; listEntry: ListEntry }) => Promise<Dialog<unknown>>
  }
}

const onExit = 'globalView:onExit'

export const entryBeside: StateScreen = {
  redirectTo: ({ service, params: { listShortId, entryAllId } }) =>
    service('appConfig').getInContext('EntryDetailsDialog')
      ? null
      : { state: 'list.entry', params: { listShortId, entryAllId } },
  resolve: {
    initialList: ({ service, params }) =>
      service('WorkspacesAndListsLiveCache').getList(findParamsOf(params.listShortId)),
    initialListEntry: after(['initialList'], ({ service, params }, { initialList }) =>
      service('TavrikStore')
        .entries({ listId: initialList.id })
        .loadEntryUsingAllId({ listEntryAllId: params.entryAllId }),
    ),
  },
  onEnter: after(
    ['initialList', 'initialListEntry'],
    ({ service }, { initialList: list, initialListEntry: listEntry }) => {
      const bus = service('ApplicationEventBus')
      let isLeft = false
      let dialog: Dialog<unknown> | undefined
      function leave(): void {
        const urls = service('TavrikUrlService')
        const { name, params } = peek(urls.state$)
        const screen = { name: name.replace(/\.entry$/, ''), params }
        leaveClosedEntry(urls, screen, ['viewAllId', 'workspaceShortId'])
      }
      async function show(): Promise<void> {
        dialog = await service('appConfig').getInContext('EntryDetailsDialog')?.({ list, listEntry })
        // People may be at the next entry by now.
        if (isLeft) return
        await dialog?.open({
          dockableAs: 'entryDetails',
          preferredDockMode: 'outerRight',
          // It goes when this state is left, not with the change of state that brings it.
          shouldCloseOnStateChange: () => false,
          onClosingAnimationComplete: () => isLeft || leave(),
        })
      }
      // It ends by being closed; and where it can't be made, the screen beside it is of use all the same.
      carryOut(show())
      const scope = service('PageScope').child('entry beside a screen')
      closeOnEscape(scope, leave)
      bus.emit('tavrik-entry-opened', { list, listEntry })
      return () => {
        isLeft = true
        scope.end()
        bus.emit('tavrik-entry-closed')
        void dialog?.cancel(onExit)
      }
    },
  ),
}
