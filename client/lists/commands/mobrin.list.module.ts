/** The commands are there from the start, their code only once one is given. */
import { type Injector, module } from '#client/core'
import { holdTypingForNextDialog, isNextDialogRefused } from '#client/ui'
import type texts from '#localization/en/lists.commands.json'
import type { ListActionsService } from './list-actions'
import type { WorkspaceActionsService } from './workspace-actions'

type Commands = Record<string, (...given: never[]) => Promise<boolean>>

function loadedLater<Service extends Commands>(
  /** All of them: what is not named here can't be called. */
  names: Record<keyof Service, true>,
  injector: Injector,
  open: () => Promise<(injector: Injector) => Service>,
) {
  const later =
    (name: keyof Service) =>
    async (...given: never[]) => {
      // Most begin with a dialog.
      const letTypingGo = holdTypingForNextDialog()
      try {
        const commands = (await open())(injector)
        return isNextDialogRefused() ? false : commands[name]?.(...given)
      } finally {
        letTypingGo()
      }
    }
  return Object.fromEntries(Object.keys(names).map(name => [name, later(name)])) as Service
}

const ofLists = {
  renameList: true,
  moveList: true,
  moveListToWorkspace: true,
  cloneList: true,
  deprecateList: true,
  restoreList: true,
  deleteList: true,
  transferListAppOwnership: true,
  sendAsEmail: true,
  sendAsEmailWithCurrentFilterAndOrder: true,
  print: true,
  printWithCurrentFilterAndOrder: true,
} as const
const ofWorkspaces = {
  renameWorkspace: true,
  moveWorkspace: true,
  moveWorkspaceTo: true,
  cloneWorkspace: true,
  deprecateWorkspace: true,
  restoreWorkspace: true,
} as const

export default module('mobrin.list')
  .factory('ListActionsService', ['Injector'], ({ Injector }) =>
    loadedLater<ListActionsService>(ofLists, Injector, () =>
      import('./list-actions').then(file => file.makeListActions),
    ),
  )
  .factory('WorkspaceActionsService', ['Injector'], ({ Injector }) =>
    loadedLater<WorkspaceActionsService>(ofWorkspaces, Injector, () =>
      import('./workspace-actions').then(file => file.makeWorkspaceActions),
    ),
  )

declare module '#client/core' {
  interface Texts extends CommandTexts {}
}
type CommandTexts = typeof texts
