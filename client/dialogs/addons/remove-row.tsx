import { component, type Observable, peek, text } from '#client/core'
import { dialogAround, isConfirmed, ListRow, ListSection } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListAddon } from './addon-service'

/** Switches an add-on off, after a question. Its dialog goes then. */
export const RemoveAddonRow = component<{ list$: Observable<List>; id: ListAddon['id'] }>(
  'tavrikRemoveAddonRow',
  ({ list$, id$ }, scope) => {
    const addons = scope.service('TavrikAddonService')
    const getAddon = () => addons.getListAddon(list$.getValue(), id$.getValue())
    async function remove(): Promise<void> {
      const addon = getAddon()
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('LIST_ADD_ONS.REMOVE_CONFIRMATION.TITLE', { name: addon.name }),
        text: text('LIST_ADD_ONS.REMOVE_CONFIRMATION.TEXT'),
        okButtonText: text('BUTTONS.DISABLE'),
      })
      if (!(await isConfirmed(question))) return
      await addons.disableListAddon(peek(list$), addon)
      await dialogAround(scope)?.cancel()
    }
    return () =>
      getAddon().enabled && (
        <ListSection>
          <ListRow kind="destructive" icon="power" title={text('LIST_ADD_ONS.SWITCH_OFF')} onPress={remove} />
        </ListSection>
      )
  },
)
