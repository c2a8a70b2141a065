/** What sidebar, dialog and footer all offer. */
import type { VNode } from 'preact'
import { component, findService, peek, type Scope, text } from '#client/core'
import { DynamicComponent, type Elements, followTurnBesideContent } from '#client/shell'
import { Button, DialogToggle, findDialog, holdTypingForNextDialog } from '#client/ui'
import { isWorkspaceFolder } from '#shared/lists/resource-types'

/** Over everything. What is typed before it is there goes into it. */
export async function openSearch(scope: Scope): Promise<void> {
  const services = scope.service('Injector')
  holdTypingForNextDialog()
  await findService(services, 'Areas')?.addAfterHome()
  findService(services, 'GlobalSearchService')?.isDialogOpen$.setValue(true)
}

export const CreateButton = component<{ children?: VNode }>('tavrikNavigationCreateButton', ({ children$ }, scope) => {
  const create = findDialog(scope, 'CreateResourceDialog')
  const { workspace$ } = scope.service('NavigationBarParameterService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { can } = scope.service('UserAccessService')
  /** What is made belongs beside what is open: a document or a dashboard lies in a folder, too. */
  function findOpenFolder() {
    const open = peek(workspace$)
    const above = peek(allWorkspacesById$)[open?.parentWorkspaceId ?? Number.NaN]
    const folder = [open, above].find(workspace => workspace && isWorkspaceFolder(workspace))
    // What can't go into somebody else's folder has a place elsewhere.
    return folder && can('CREATE_LIST', { workspaceId: folder.id }) ? folder : undefined
  }
  return () =>
    create && (
      <DialogToggle opens={() => create({ workspace: findOpenFolder() })}>
        {children$.getValue() ?? (
          <Button
            kind="quiet"
            icon="plus"
            label={text('BUTTONS.CREATE')}
            data-onboarding-anchor-id="tavrik-navigation:create-resource"
          />
        )}
      </DialogToggle>
    )
})

/** For what comes to mind anywhere. */
export const QuickAddButton = component('tavrikNavigationQuickAddButton', (_, scope) => {
  const add = findDialog(scope, 'GlobalAddEntryDialog')
  return () =>
    add && (
      <DialogToggle
        opens={() => add({})}
        onResult={entry => void scope.service('GlobalAddEntryService').openCreatedEntry(entry)}
      >
        <Button kind="quiet" icon="pencil-plus" label={text('NAVIGATION.QUICK_ADD')} />
      </DialogToggle>
    )
})

/** Opens the navigation where it is not docked, or what a product has in its place. */
export const NavigationDialogToggle = component<{ children: VNode }>(
  'tavrikNavigationDialogToggle',
  ({ children$ }, scope) => {
    const { isOpen$ } = scope.service('NavigationDialogService')
    const opens = () =>
      scope.service('appConfig').getInContext('NavigationDialog')?.() ??
      scope.service('TavrikUiDialogService').createDialog('NavigationDialog')
    // Else the next toggle would open it at once.
    scope.own(() => isOpen$.setValue(false))
    return () => (
      <DialogToggle opens={opens} isOpen$={isOpen$}>
        {children$.getValue()}
      </DialogToggle>
    )
  },
)

/** A button of an area that comes after home. */
export const LateButton = component<{ component: keyof Elements & string; attributes?: object }>(
  'tavrikLateButton',
  ({ component$, attributes$ }, scope) => {
    const isItsTurn$ = followTurnBesideContent(scope)
    return () =>
      isItsTurn$.getValue() && (
        <DynamicComponent component={component$.getValue()} attributes={attributes$.getValue() as never} isDecoration />
      )
  },
)
