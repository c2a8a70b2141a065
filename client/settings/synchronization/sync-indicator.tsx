import './sync-indicator.css'
import { component, text } from '#client/core'
import { Button, DialogToggle } from '#client/ui'

/** Turns while lists are fetched, and leads to which. */
export const SyncIndicator = component('tavrikNavigationSidebarSyncIndicator', (_, scope) => {
  const { showSyncStatus$ } = scope.service('SynchronizationService')
  const opens = () =>
    scope.service('TavrikUiDialogService').createDialog('SynchronizationStatusDialog', {}, { mode: 'overlay' })
  return () =>
    showSyncStatus$.getValue() && (
      <DialogToggle opens={opens}>
        <Button
          kind="quiet"
          class="tavrik-navigation-sidebar__button tavrik-sync-indicator"
          icon="refresh"
          label={text('SYNCHRONIZING')}
        />
      </DialogToggle>
    )
})
