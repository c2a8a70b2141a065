import { carryOut, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Icon, ListRow, ListSection } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListAddon } from './addon-service'
import { followList } from './follow-list'

/** What can be switched on for a list. Each leads to its settings. */
export const TavrikListAddonsDialog = defineDialog<{ list: List }>(
  'TavrikListAddonsDialog',
  { size: 'medium', isForm: false },
  (props, scope, $dialog) => {
    const addons = scope.service('TavrikAddonService')
    const list$ = followList(scope, props.list$)
    const open = (addon: ListAddon) =>
      carryOut(
        addons
          .getSettingsDialogForListAddon(peek(list$), addon, { containerKey: $dialog.containerKey, size: 'medium' })
          ?.open(),
      ) // Left without a change.
    return () => (
      <>
        <DialogHeader title={text('LIST_SETTINGS_DIALOG.TABS.ADDONS')} />
        <DialogContent>
          <ListSection>
            {addons.getListAddons(list$.getValue()).map(addon => (
              <ListRow
                key={addon.id}
                left={addon.icon && <Icon name={addon.icon} />}
                title={addon.name}
                subTitle={addon.description}
                right={text(addon.enabled ? 'LIST_ADD_ONS.ON' : 'LIST_ADD_ONS.OFF')}
                opens="page"
                onPress={() => open(addon)}
              />
            ))}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikListAddonsDialog: typeof TavrikListAddonsDialog
  }
}
