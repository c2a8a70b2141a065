/** Shows or marks a part of a screen by what the person may do. Both follow when a role is given or taken away. */
import type { ComponentChildren } from 'preact'
import { component, type Scope, type Stop } from '#client/core'
import type { Permission } from '#shared/people/roles'

/** A list goes before a workspace, and that before an organization. */
interface Where {
  listId?: number
  workspaceId?: number
  organizationId?: number
  negated?: boolean
}

interface RequiredPermissionsProps extends Where {
  permissions: readonly Permission[]
  /** All of them are needed, unless this is "or". */
  operator?: 'and' | 'or'
  /** The id of somebody who needs no permission for it, such as the author. */
  ignorePermissionsFor?: number | null
  children: ComponentChildren
}

export const RequiredPermissions = component<RequiredPermissionsProps>('tavrikRequiredPermissions', (props, scope) => {
  const {
    listId$,
    workspaceId$,
    organizationId$,
    permissions$,
    operator$,
    negated$,
    ignorePermissionsFor$,
    children$,
  } = props
  const [access, authentication] = [scope.service('UserAccessService'), scope.service('AuthenticationService')]
  const isShown$ = scope.ComputedObservableValue(() => {
    const exemptId = ignorePermissionsFor$.getValue()
    if (exemptId && exemptId === authentication.getCurrentUserId()) return true
    const place = {
      listId: listId$.getValue(),
      workspaceId: workspaceId$.getValue(),
      organizationId: organizationId$.getValue(),
    }
    return (
      access.hasPermissionsInResource({
        ...place,
        permissions: permissions$.getValue(),
        operator: operator$.getValue(),
      }) !== Boolean(negated$.getValue())
    )
  })
  return () => (isShown$.getValue() ? children$.getValue() : null)
})

/** For `directive`: the element has each class while the person holds its permission. */
export const classRequiredPermissions =
  (scope: Scope, classNames: { [Name in Permission]?: string }, { negated = false, ...place }: Where) =>
  (element: Element): Stop =>
    scope.createEffect(() => {
      for (const [permission, className] of Object.entries(classNames) as [Permission, string][])
        element.classList.toggle(
          className,
          scope.service('UserAccessService').hasPermissionsInResource({ ...place, permissions: [permission] }) !==
            negated,
        )
    })
