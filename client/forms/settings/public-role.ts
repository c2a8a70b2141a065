/** Opens a list to everybody, as far as a form needs it. */
import { ignoreCancel, type Scope, text } from '#client/core'
import { isConfirmed } from '#client/ui'
import type { Access } from '#contract/accesses'
import type { List } from '#contract/lists'
import { findRole, type RoleId } from '#shared/people/roles'

export function makePublicRole(scope: Scope) {
  const store = scope.service('TavrikStore')

  const findAccess = async (listId: number): Promise<Access | undefined> =>
    (await store.listAccesses({ listId }).load()).find(({ provider }) => provider === 'public')

  /** They may have links to other views of it. */
  const confirmClosing = () =>
    scope.service('TavrikConfirmService').confirm({
      title: text('FORM.SETTINGS.STOP_READING'),
      text: text('FORM.SETTINGS.STOP_READING_TEXT'),
      okButtonText: text('BUTTONS.CONTINUE'),
    })

  /** A list that strangers can read from then on is only published after a question. `name`: what they are to see of it. */
  async function set(list: List, roleId: RoleId, name = list.name): Promise<boolean> {
    const listId = list.id
    const access = await findAccess(listId)
    if (access?.roleId === roleId) return true
    const reads = (id: string | undefined) => findRole(id)?.permissions.includes('getListEntries') === true
    if (access) {
      const closes = reads(access.roleId) && !reads(roleId)
      if (closes && !(await isConfirmed(confirmClosing()))) return false
      await store.dispatch(store.listAccesses({ listId }).update({ uuid: access.uuid, roleId }))
      return true
    }
    const confirmOpening = () =>
      scope.service('TavrikConfirmService').confirm({
        title: text('LIST_ADD_ONS.PUBLISH.NAME', { list: name }),
        text: text('LIST_ADD_ONS.PUBLISH.PUBLISH_CONFIRM_MESSAGE', { list: name }),
        okButtonText: text('BUTTONS.PUBLISH'),
      })
    if (reads(roleId) && !(await isConfirmed(confirmOpening()))) return false
    await store.dispatch(store.list({ id: listId }).publish({ roleId }))
    return true
  }
  async function choose(list: List, toggleElement: Element): Promise<void> {
    const dialogs = scope.service('TavrikUiDialogService')
    const role = await dialogs.show('SelectPublicRoleDialog', { list }, { mode: 'dropdown', toggleElement })
    if (role) await set(list, role.id)
  }
  return {
    findAccess,
    set,
    choose: (list: List, toggleElement: Element) => void choose(list, toggleElement).catch(ignoreCancel),
  }
}
