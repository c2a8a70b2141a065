import { peek } from '#client/core'
import { defineDialog } from '#client/ui'
import { type AdministeredOrganization, administer } from '../administer'
import { PlacePage } from './place-page'

export const OrganizationListResourceDialog = defineDialog<AdministeredOrganization & { listId: number }>(
  'OrganizationListResourceDialog',
  { isForm: false, size: 'large' },
  ({ listId$, organization$, resources$ }, scope, $dialog) => {
    const id = peek(listId$)
    const store = scope.service('TavrikStore')
    const { dispatch } = administer(scope, { organization$, resources$ })
    const list = store.list({ id })
    const place$ = scope.ComputedObservableValue(() => resources$.getValue().lists.find(each => each.id === id))
    const accesses$ = scope.ComputedObservableValue(() =>
      resources$.getValue().accesses.filter(each => each.accessType === 'List' && each.listId === id),
    )
    return () => (
      <PlacePage
        {...{ place$, accesses$ }}
        given={{ organization$, resources$ }}
        ownerRoleId="listOwner"
        removeAccess={uuid => dispatch(store.listAccesses({ listId: id }).delete({ uuid }))}
        transfer={userId => dispatch(list.transferOwnership({ userId }))}
        archive={() => dispatch(list.deprecate())}
        containerKey={$dialog.containerKey}
        leave={() => void $dialog.cancel()}
      />
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationListResourceDialog: typeof OrganizationListResourceDialog
  }
}
