/** The menu of a row: what can be done with its list or workspace anywhere, and the moves that a drag would make. */
import { type Observable, type Scope, text } from '#client/core'
import { type Dialog, findDialog, type IconName, MenuDialog, type MenuItems } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { type DropTarget, findSteps, parentOf } from './drop-target'
import { makeMoving } from './moving'
import type { NavigationTree, TreeNode } from './nodes'

export function createRowMenu(
  scope: Scope,
  tree$: Observable<NavigationTree>,
  opened: TreeNode,
  href: string,
): Dialog<unknown> {
  const { isAllowed, move } = makeMoving(scope, tree$)
  const findNode = () => tree$.getValue().byKey.get(opened.key)

  function items(): MenuItems {
    const tree = tree$.getValue()
    const node = findNode()
    if (!node) return []
    const steps = findSteps(tree, node)
    const step = (target: DropTarget | undefined, icon: IconName, title: string) =>
      target && isAllowed(node, target) && { title, icon, onPress: () => void move(node, target) }
    return [
      // In the phone app it would lead out of the app.
      !scope.service('DeviceShell') && {
        title: text('NAVIGATION.OPEN_IN_NEW_TAB'),
        icon: 'external-link',
        onPress: () => scope.service('TavrikUrlService').openInNewTab(href),
      },
      'line',
      step(steps.up, 'arrow-up', text('NAVIGATION.MOVE_UP')),
      step(steps.down, 'arrow-down', text('NAVIGATION.MOVE_DOWN')),
      step(
        steps.in,
        'indent-increase',
        text('NAVIGATION.MOVE_IN', { name: (steps.in && parentOf(tree, steps.in))?.resource.name ?? '' }),
      ),
      step(steps.out, 'indent-decrease', text('NAVIGATION.MOVE_OUT', { name: node.parent?.resource.name ?? '' })),
    ]
  }

  const resource$ = scope.ComputedObservableValue(() => (findNode() ?? opened).resource)
  const whole =
    opened.resourceType === 'list'
      ? findDialog(scope, 'ListContextMenuDialog')?.({ list$: resource$ as Observable<List>, moreItems: items })
      : findDialog(
          scope,
          'WorkspaceContextMenuDialog',
        )?.({ workspace$: resource$ as Observable<Workspace>, moreItems: items })
  return (
    whole ?? scope.service('TavrikUiDialogService').createDialog(MenuDialog, { items, heading: opened.resource.name })
  )
}
