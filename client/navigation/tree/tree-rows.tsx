import { once } from 'es-toolkit'
import {
  afterPaint,
  carryOut,
  component,
  directive,
  ObservableValue,
  peek,
  tavrikIsOnTouchScreen,
  text,
} from '#client/core'
import { followTurnBesideContent } from '#client/shell'
import { type Dialog, holdTypingForNextMenu } from '#client/ui'
import { buildTree, isCollapsible, isFolder, keyOf, shownNodes, type TreeNode, type TreeWorkspace } from './nodes'
import { findRow, keyOfRow, rowSelector } from './row-elements'
import { makeTreeKeys } from './tree-keys'
import { TreeRow, type TreeRowData } from './tree-row'

/**
 * About a screen full, and the milliseconds until more follow: hundreds of rows in one step would hold up the screen
 * that is opening.
 */
const portion = { rows: Math.ceil(innerHeight / 28), pause: 100 }

type TreeDragging = typeof import('./tree-dragging')
let treeDragging: TreeDragging | undefined
/** After the screen, or when a pointer or the focus comes near before. A finger gives no warning. */
async function loadDragging(): Promise<TreeDragging> {
  treeDragging ??= await import('./tree-dragging')
  return treeDragging
}

/**
 * The rows of one organization. They are one flat list, so that a row that is moved keeps its element and with it the
 * focus.
 */
export const TreeRows = component<{ workspaces: readonly TreeWorkspace[]; label: string }>(
  'tavrikNestedNavigationWorkspaces',
  ({ workspaces$, label$ }, scope) => {
    const NavigationCollapseService = scope.service('NavigationCollapseService')
    const { isWorkspaceOpen } = NavigationCollapseService
    const { list$, workspace$ } = scope.service('NavigationBarParameterService')
    const tree$ = scope.ComputedObservableValue(() => buildTree(workspaces$.getValue()))
    const shown$ = scope.ComputedObservableValue(() => shownNodes(tree$.getValue().top, isWorkspaceOpen))

    function isSelected(node: TreeNode): boolean {
      const list = list$.getValue()
      return node.resourceType === 'list'
        ? node.id === list?.id
        : node.id === workspace$.getValue()?.id && !(list && isFolder(node))
    }
    const selectedKey$ = scope.ComputedObservableValue(() => shown$.getValue().findLast(isSelected)?.key)
    const focusedKey$ = ObservableValue<string | undefined>(undefined)
    const tabStopKey$ = scope.ComputedObservableValue(() => {
      const shown = shown$.getValue()
      const focused = focusedKey$.getValue()
      return shown.some(({ key }) => key === focused) ? focused : (selectedKey$.getValue() ?? shown[0]?.key)
    })

    const mostDrawn$ = ObservableValue(portion.rows)
    function drawMore(): void {
      const most = peek(mostDrawn$) + portion.rows
      const isAll = most >= peek(shown$).length
      mostDrawn$.setValue(isAll ? Number.POSITIVE_INFINITY : most)
      if (!isAll) afterPaint(scope, drawMore)
    }
    scope.after(portion.pause, () => afterPaint(scope, drawMore))
    /** The open one is among them, since it is scrolled to. */
    const drawn$ = scope.ComputedObservableValue(() => {
      const shown = shown$.getValue()
      return shown.slice(0, mostDrawn$.getValue() + shown.findIndex(({ key }) => key === selectedKey$.getValue()) + 1)
    })

    const findNext = makeTreeKeys({ NavigationCollapseService })
    function findNodeOf({ target }: Event): TreeNode | undefined {
      const row = (target as Element).closest(rowSelector)
      return row ? peek(tree$).byKey.get(keyOfRow(row)) : undefined
    }
    function pressKey(event: KeyboardEvent): void {
      const area = event.currentTarget as Element
      const node = findNodeOf(event)
      const next =
        node &&
        !event.defaultPrevented &&
        findNext(event, node, peek(drawn$), getComputedStyle(area).direction === 'rtl')
      if (!next) return
      event.preventDefault()
      // The screen beside it listens for the same keys.
      event.stopPropagation()
      findRow(area, next)?.focus()
    }

    const keepsOpenOneInSight = (area: HTMLElement) =>
      scope
        .ComputedObservableValue(() =>
          keyOf(list$.getValue() ? 'list' : 'workspace', (list$.getValue() ?? workspace$.getValue())?.id ?? null),
        )
        .stream(key =>
          scope.after(0, () => findRow(area, peek(tree$).byKey.get(key))?.scrollIntoView({ block: 'nearest' })),
        )
    function drags(area: HTMLElement) {
      const life = scope.child('drags')
      const begin = once(({ dragRows }: TreeDragging) => {
        life.own(dragRows(life, area, tree$))
        area.setAttribute('tavrik-navigation-tree-drag-and-drop', '')
      })
      // What could not be fetched is tried again when the next pointer comes.
      const prepare = () =>
        loadDragging().then(
          found => life.isEnded || begin(found),
          () => {},
        )
      // These rows may have taken the place of others, under a pointer that is about to drag.
      if (treeDragging) begin(treeDragging)
      else if (tavrikIsOnTouchScreen) void prepare()
      else life.own(ObservableValue.when(followTurnBesideContent(life), () => void prepare()))
      for (const type of ['pointerover', 'focusin']) life.listen(area, type, () => void prepare())
      return () => life.end()
    }
    const comes = directive(keepsOpenOneInSight, drags)

    let menu: { button: HTMLElement; dialog: Dialog<unknown> } | undefined
    async function toggleMenu(node: TreeNode, button: HTMLElement, href: string): Promise<void> {
      const letTypingGo = holdTypingForNextMenu()
      try {
        const { createRowMenu } = await import('./row-menu')
        const before = menu
        await before?.dialog.cancel()
        if (before?.button === button) return
        const own = { button, dialog: createRowMenu(scope, tree$, node, href) }
        menu = own
        const forget = () => {
          if (menu === own) menu = undefined
        }
        function onToggle({ isOpen }: { isOpen: boolean }): void {
          button.ariaExpanded = String(isOpen)
          if (!isOpen) forget()
        }
        // Left before it was there, it is no menu that the next press would close.
        carryOut(own.dialog.open({ toggleElement: button, onToggle }).finally(forget))
      } finally {
        letTypingGo()
      }
    }

    function drawRow(node: TreeNode) {
      const { key, parent, children: _, ...shown } = node
      const beside = parent?.children ?? tree$.getValue().top
      const row: TreeRowData = {
        ...shown,
        place: beside.indexOf(node) + 1,
        count: beside.length,
        isOpen: isCollapsible(node) ? isWorkspaceOpen(node) : undefined,
        isSelected: isSelected(node),
        isTabStop: key === tabStopKey$.getValue(),
      }
      return (
        <TreeRow key={node.resource.uuid} row={row} onMenu={(button, href) => void toggleMenu(node, button, href)} />
      )
    }

    return () => (
      <div
        ref={comes}
        role="tree"
        class="tavrik-navigation-tree__rows"
        aria-label={label$.getValue()}
        aria-description={text('UI.DRAG.HOW')}
        onKeyDown={pressKey}
        onFocusIn={event => focusedKey$.setValue(findNodeOf(event)?.key)}
      >
        {drawn$.getValue().map(drawRow)}
      </div>
    )
  },
)
