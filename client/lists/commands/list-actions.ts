/**
 * `ListActionsService`: what is done to a whole list, with the questions before and the word after.
 * Each answers whether it was done: not when people thought better of it, nor when it failed, which they are told.
 */
import { type Injector, joinNames, joinSentences, peek, text } from '#client/core'
import { isConfirmed } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { AppType } from '#shared/apps/apps'
import { describeDependents } from './dependents'
import { makeListOutput } from './list-output'
import { findTargetsForList } from './places'
import { makeSteps } from './steps'
import { findFormsOffering } from './worked-out'

export type ListActionsService = ReturnType<typeof makeListActions>

declare module '#client/core' {
  interface Services {
    ListActionsService: ListActionsService
  }
}

export function makeListActions(injector: Injector) {
  const store = injector.get('TavrikStore')
  const confirms = injector.get('TavrikConfirmService')
  const toasts = injector.get('ToastService')
  const { carryOut, requireConnection, askForName, askForFolder, confirmMove, tellArchived, leaveIfOpen } =
    makeSteps(injector)
  const actionsOf = ({ id }: List) => store.list({ id: id })
  const named = (list: List) => ({ ...injector.get('AppRules').getTranslateValues({ list }) })

  async function moveListToWorkspace(list: List, target: Workspace, beforeAnchorId?: number): Promise<boolean> {
    const isWanted = await confirmMove(
      text('MOVE_LIST', named(list)),
      text('MOVE_LIST_CONFIRMATION', { list: list.name, targetWorkspace: target.name }),
    )
    return isWanted && carryOut(actionsOf(list).moveToWorkspace({ workspaceId: target.id, beforeAnchorId }))
  }

  async function confirmArchiving(list: List): Promise<true> {
    const [dependents, forms] = await Promise.all([
      describeDependents(injector.get('TavrikStore'), [list], 'archived'),
      findFormsOffering(injector, list.id),
    ])
    if (!dependents && !forms.length) return confirms.confirmDeprecateList(list)
    return confirms.confirmDelete({
      title: text('CONFIRM_DELETION.DEPRECATE_LIST.TITLE', named(list)),
      text: joinSentences([
        text('CONFIRM_DELETION.DEPRECATE_LIST.TEXT', named(list)),
        dependents,
        forms.length > 0 && text('FIELD_COMMANDS.ARCHIVE_OFFERED', { forms: joinNames(forms) }),
      ]),
      okButtonText: text('BUTTONS.DEPRECATE'),
    })
  }
  async function confirmDeleting(list: List): Promise<true> {
    const dependents = await describeDependents(injector.get('TavrikStore'), [list], 'deleted')
    if (!dependents) return confirms.confirmDeleteList(list)
    return confirms.confirmDelete({
      title: text('CONFIRM_DELETION.DELETE_LIST.TITLE', named(list)),
      text: joinSentences([text('CONFIRM_DELETION.DELETE_LIST.TEXT', named(list)), dependents]),
    })
  }
  async function archive(list: List): Promise<boolean> {
    const isDone = await carryOut(actionsOf(list).deprecate())
    leaveIfOpen(isDone && peek(injector.get('NavigationBarParameterService').list$)?.uuid === list.uuid)
    return isDone
  }
  const restoreList = async (list: List): Promise<boolean> => requireConnection() && carryOut(actionsOf(list).restore())

  async function openArchiveOf({ workspaceId }: List): Promise<void> {
    const workspace = peek(injector.get('WorkspacesAndListsLiveCache').allWorkspacesById$)[workspaceId]
    await injector.get('TavrikUiDialogService').show('WorkspaceArchiveDialog', { workspace })
  }

  return {
    ...makeListOutput(injector),
    moveListToWorkspace,
    restoreList,

    async renameList(list: List): Promise<boolean> {
      const name = await askForName(text('PLACES.RENAME_LIST', named(list)), list.name)
      // Another name may have come while this one was typed.
      const base = { values: { name: list.name } }
      return name !== undefined && carryOut(actionsOf(list).update({ name, base }))
    },

    async moveList(list: List): Promise<boolean> {
      const target = await askForFolder(
        text('LIST_SETTINGS_DIALOG.ACTIONS.MOVE_TO_WORKSPACE'),
        findTargetsForList(injector, list),
      )
      return target ? moveListToWorkspace(list, target) : false
    },

    /** The copy lies in the same folder. */
    async cloneList(list: List): Promise<boolean> {
      if (!requireConnection()) return false
      const { name, workspaceId } = list
      const verb = text('DETAILS_VIEW.ACTIONS.DUPLICATE')
      const question = joinSentences([
        text('CLONE_RESOURCE_CONFIRMATION', { name }),
        await describeDependents(injector.get('TavrikStore'), [list], 'copied'),
      ])
      if (!(await confirms.confirmAsBoolean({ title: verb, text: question, okButtonText: verb }))) return false
      const copyName = text('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name })
      const copying = carryOut(actionsOf(list).clone({ workspaceId, name: copyName }))
      return toasts.createSpinner(copying, { title: text('PLACES.DUPLICATING', { name }) })
    },

    async deprecateList(list: List): Promise<boolean> {
      if (!requireConnection() || !(await isConfirmed(confirmArchiving(list))) || !(await archive(list))) return false
      tellArchived(text('LIST_DEPRECATED_SUCCESSFULLY', named(list)), {
        openArchive: () => openArchiveOf(list),
      })
      return true
    },

    /** For good. Only what is archived can be deleted. */
    async deleteList(list: List): Promise<boolean> {
      if (!requireConnection() || !(await isConfirmed(confirmDeleting(list)))) return false
      const isDone =
        (Boolean(list.deprecated_at) || (await archive(list))) && (await carryOut(actionsOf(list).delete()))
      if (isDone) toasts.success(text('LIST_DELETED_SUCCESSFULLY', named(list)))
      return isDone
    },

    async transferListAppOwnership({ app, list }: { app: { type: AppType }; list: List }): Promise<boolean> {
      const isWanted = await confirms.confirmAsBoolean({
        title: text('UNIVERSE.TRANSFER_APP_OWNERSHIP'),
        text: text('UNIVERSE.TRANSFER_APP_OWNERSHIP_MESSAGE', {
          resource: list.name,
          app: injector.get('SharedAppLogic').getAppShortName(app.type),
        }),
        okButtonText: text('BUTTONS.TRANSFER'),
      })
      return isWanted && carryOut(actionsOf(list).transferAppOwnership({ targetAppType: app.type }))
    },
  }
}
