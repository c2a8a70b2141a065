/** What the commands on lists and workspaces have in common. */
import { type Injector, peek, text } from '#client/core'
import { offerUndo } from '#client/shell'
import { Icon, ResourceIcon } from '#client/ui'
import type { ActionName, ActionObject } from '#contract/define'
import type { Workspace } from '#contract/lists'
import { pathOfWorkspace } from './places'

export function makeSteps(injector: Injector) {
  const store = injector.get('TavrikStore')
  const confirms = injector.get('TavrikConfirmService')
  const toasts = injector.get('ToastService')
  const dialogs = injector.get('TavrikUiDialogService')

  return {
    /** The shell says what failed, and offers to try again. */
    carryOut: <Name extends ActionName>(action: ActionObject<Name>): Promise<boolean> =>
      store.dispatch(action).then(
        () => true,
        () => false,
      ),

    /** For what only the server can do. Left in the queue it would show nothing now, and surprise later. */
    requireConnection(): boolean {
      const isOnline = peek(store.isOnline$)
      if (!isOnline)
        toasts.error(text('CONNECTION.OFFLINE'), {
          message: text('PLACES.NEEDS_CONNECTION'),
          uniqueKey: 'tavrik-needs-connection',
          isSolved$: store.isOnline$,
        })
      return isOnline
    },

    /** Nothing for an empty name, or the same one. */
    async askForName(title: string, present: string): Promise<string | undefined> {
      const name = await dialogs.show('RenameDialog', { title, name: present })
      return name === present ? undefined : name
    },

    /** Null stands for the top level. */
    async askForFolder(title: string, folders: readonly (Workspace | null)[]): Promise<Workspace | null | undefined> {
      const known = peek(injector.get('WorkspacesAndListsLiveCache').allWorkspacesById$)
      const chosen: { folder: Workspace | null } | undefined = await dialogs.show('TavrikUiSelectDialog', {
        title,
        options: folders.map(folder => ({ folder })),
        getKeyForOption: ({ folder }) => folder?.uuid ?? 'top',
        getTitleForOption: ({ folder }) => folder?.name ?? text('PLACES.TOP_LEVEL'),
        getSubTitleForOption: ({ folder }) => folder && pathOfWorkspace(known[folder.parentWorkspaceId], known),
        drawIconForOption: ({ folder }) =>
          folder ? <ResourceIcon resource={folder} resourceType="workspace" size="bare" /> : <Icon name="home" />,
        noOptionsMessage: text('PLACES.NO_OTHER_FOLDER'),
        submitOnSelect: true,
      })
      return chosen?.folder
    },

    /** Who sees it may change with the place, so a move is asked about. */
    confirmMove: (title: string, question?: string): Promise<boolean> =>
      confirms.confirmAsBoolean({
        title,
        text: question,
        okButtonText: text('BUTTONS.MOVE'),
        okButtonClass: 'tavrik-button--primary',
      }),

    tellArchived(title: string, { openArchive }: { openArchive(): unknown }): void {
      const offer = offerUndo({ TavrikStore: store, ToastService: toasts }, { title })
      offer.update({
        showLinkButton: true,
        linkText: text('BUTTONS.OPEN'),
        linkButtonTitle: text('PLACES.OPEN_ARCHIVE'),
        onLinkButtonClicked: () => void openArchive(),
      })
    },

    /** What was on the screen is gone, and so is its address. */
    leaveIfOpen(isOpen: boolean): void {
      if (isOpen) void injector.get('TavrikUrlService').goToState({ name: 'index', options: { location: 'replace' } })
    },
  }
}
