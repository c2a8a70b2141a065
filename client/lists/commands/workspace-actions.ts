/**
 * `WorkspaceActionsService`: what is done to a whole workspace. Each answers whether it was done, as those on lists do.
 */
import { allIdOf, type Injector, joinSentences, peek, text } from '#client/core'
import { isConfirmed } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { findBranch } from '#shared/places/tree'
import { createUUID } from '#shared/utils/random'
import { describeDependents } from './dependents'
import { findTargetsForWorkspace } from './places'
import { makeSteps } from './steps'

export type WorkspaceActionsService = ReturnType<typeof makeWorkspaceActions>

declare module '#client/core' {
  interface Services {
    WorkspaceActionsService: WorkspaceActionsService
  }
}

export function makeWorkspaceActions(injector: Injector) {
  const { carryOut, requireConnection, askForName, askForFolder, confirmMove, tellArchived, leaveIfOpen } =
    makeSteps(injector)
  const cache = injector.get('WorkspacesAndListsLiveCache')
  const actionsOf = ({ id }: Workspace) => injector.get('TavrikStore').workspace({ id: id })
  const named = (workspace: Workspace) => ({ ...injector.get('AppRules').getTranslateValues({ workspace }) })

  function findListsIn({ id }: Workspace) {
    const branch = findBranch(peek(cache.allWorkspaces$), id)
    return peek(cache.allLists$).filter(({ workspaceId }) => branch.has(workspaceId))
  }
  async function confirmArchiving(workspace: Workspace): Promise<true> {
    const confirms = injector.get('TavrikConfirmService')
    const dependents = await describeDependents(injector.get('TavrikStore'), findListsIn(workspace), 'archived')
    if (!dependents) return confirms.confirmDeprecateWorkspace(workspace)
    return confirms.confirmDelete({
      title: text('CONFIRM_DELETION.DEPRECATE_WORKSPACE.TITLE', named(workspace)),
      text: joinSentences([text('CONFIRM_DELETION.DEPRECATE_WORKSPACE.TEXT', named(workspace)), dependents]),
      okButtonText: text('BUTTONS.DEPRECATE'),
    })
  }

  /** Without a parent: to the top level. */
  async function moveWorkspaceTo(
    workspace: Workspace,
    parent: Workspace | null,
    beforeAnchorId?: number,
  ): Promise<boolean> {
    const isWanted = await (parent
      ? confirmMove(
          text('MOVE_WORKSPACE', named(workspace)),
          text('MOVE_LIST_CONFIRMATION', { list: workspace.name, targetWorkspace: parent.name }),
        )
      : confirmMove(text('MOVE_WORKSPACE_TO_TOP_LEVEL_CONFIRMATION', named(workspace))))
    return (
      isWanted &&
      carryOut(actionsOf(workspace).moveToWorkspace({ parentWorkspaceId: parent?.id ?? null, beforeAnchorId }))
    )
  }
  const restoreWorkspace = async (workspace: Workspace): Promise<boolean> =>
    requireConnection() && carryOut(actionsOf(workspace).restore())

  /** The same when the answer to an earlier attempt got lost. */
  const copyUuids = new Map<number, string>()

  return {
    moveWorkspaceTo,
    restoreWorkspace,

    /** With all that is in it. The copy lies beside it, and opens. */
    async cloneWorkspace(workspace: Workspace): Promise<boolean> {
      const [verb, { id, name }] = [text('DETAILS_VIEW.ACTIONS.DUPLICATE'), workspace]
      const question = {
        title: verb,
        text: joinSentences([
          text('CLONE_RESOURCE_CONFIRMATION', { name }),
          await describeDependents(injector.get('TavrikStore'), findListsIn(workspace), 'copied'),
        ]),
        okButtonText: verb,
      }
      if (!(await injector.get('TavrikConfirmService').confirmAsBoolean(question))) return false
      const uuid = copyUuids.get(id) ?? createUUID()
      copyUuids.set(id, uuid)
      const copying = injector
        .get('TavrikStore')
        .dispatch(actionsOf(workspace).clone({ uuid, name: text('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name }) }), {
          waitForServerResponse: true,
        })
      const copy = await injector
        .get('ToastService')
        .createSpinner(copying, { title: text('PLACES.DUPLICATING', { name }) })
      copyUuids.delete(id)
      await injector.get('TavrikUrlService').goToWorkspaceState({ workspaceShortId: allIdOf(copy) })
      return true
    },

    async renameWorkspace(workspace: Workspace): Promise<boolean> {
      const name = await askForName(text('PLACES.RENAME_WORKSPACE', named(workspace)), workspace.name)
      // Another name may have come while this one was typed.
      const base = { values: { name: workspace.name } }
      return name !== undefined && carryOut(actionsOf(workspace).update({ name, base }))
    },

    async moveWorkspace(workspace: Workspace): Promise<boolean> {
      const parent = await askForFolder(
        text('LIST_SETTINGS_DIALOG.ACTIONS.MOVE_TO_WORKSPACE'),
        findTargetsForWorkspace(injector, workspace),
      )
      return parent !== undefined && moveWorkspaceTo(workspace, parent)
    },

    async deprecateWorkspace(workspace: Workspace): Promise<boolean> {
      if (!requireConnection() || !(await isConfirmed(confirmArchiving(workspace)))) return false
      // Afterwards nobody knows any more what lay in it.
      const branch = findBranch(peek(cache.allWorkspaces$), workspace.id)
      if (!(await carryOut(actionsOf(workspace).deprecate()))) return false
      leaveIfOpen(branch.has(peek(injector.get('NavigationBarParameterService').workspace$)?.id ?? Number.NaN))
      const parent = peek(cache.allWorkspacesById$)[workspace.parentWorkspaceId ?? Number.NaN]
      tellArchived(text('PLACES.WORKSPACE_ARCHIVED', named(workspace)), {
        openArchive: () => injector.get('TavrikUiDialogService').show('WorkspaceArchiveDialog', { workspace: parent }),
      })
      return true
    },
  }
}
