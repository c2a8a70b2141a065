import { type ObservableValue, peek, type Scope, tavrikIsOnMobilePhone } from '#client/core'

/**
 * Where a list is shown by a link, that says whether the panel beside its view is open. What people change there is
 * noted, so that the preview of a published list can make the link for it. Elsewhere the view decides alone.
 */
export function openPanelAsLinkSays(
  scope: Scope,
  key: 'calendarUndatedEntries' | 'hierarchyUnconnectedEntries',
  isOpen$: ObservableValue<boolean | undefined>,
): void {
  const docks = scope.service('TavrikUiDialogService')
  const { isSetByLink, isOpen } = peek(docks.dockSettings$)[key] ?? {}
  // On a phone it would cover the view.
  if (!isSetByLink || tavrikIsOnMobilePhone) return
  isOpen$.setValue(isOpen === true)
  scope.own(
    isOpen$.onChange(isOpen => docks.updateDockSettings({ key, dockMode: 'innerLeft', isOpen: isOpen === true })),
  )
}
