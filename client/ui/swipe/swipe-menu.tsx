import './swipe-menu.css'
import type { ComponentChildren } from 'preact'
import { component, directive, peek, tavrikIsOnMobile } from '#client/core'
import type { MenuItems } from '../action-sheet/menu'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { classes } from '../styles/classes'
import { makeSwipe, type Side } from './swipe'

interface SwipeMenuProps {
  /** The row. */
  children: ComponentChildren
  /** `<SwipeAction>`s that a swipe to the right uncovers, and one to the left. They must be in a menu too. */
  left?: ComponentChildren
  right?: ComponentChildren
  /** Without it on phones and tablets. Elsewhere there is only the row. */
  isEnabled?: boolean
}

/** Buttons behind a row, which a swipe uncovers. They are drawn only then. */
export const SwipeMenu = component<SwipeMenuProps>(
  'tavrikUiSwipeMenu',
  ({ children$, left$, right$, isEnabled$ }, scope) => {
    if (!(peek(isEnabled$) ?? tavrikIsOnMobile)) return () => children$.getValue()
    const contentOf = (side: Side) => (side === 'left' ? left$ : right$).getValue()
    const panel = { current: null as HTMLDivElement | null }
    const { swipe$, follow } = makeSwipe(scope, {
      has: side => [contentOf(side)].flat().some(Boolean),
      widthOf: () => panel.current?.offsetWidth ?? 130,
    })
    const swipes = directive(follow)
    return () => {
      const swipe = swipe$.getValue()
      const moved = swipe.at === 'rest' ? undefined : swipe
      return (
        <div
          ref={swipes}
          class={classes(
            'tavrik-ui-swipe-menu',
            moved && `tavrik-ui-swipe-menu-container tavrik-ui-swipe-menu--${moved.at}`,
          )}
          style={moved && { '--ui-swiped': `${moved.offset}px` }}
        >
          <div class="tavrik-ui-swipeable">{children$.getValue()}</div>
          {moved && (
            <div ref={panel} class={`tavrik-ui-swipe-menu__${moved.side}`}>
              {contentOf(moved.side)}
            </div>
          )}
        </div>
      )
    }
  },
)

/** The entries of the row's own menu that a swipe uncovers. */
export const swipeActions = (items: MenuItems): ComponentChildren[] =>
  items.flatMap(item =>
    item && item !== 'line' && item.onPress ? (
      <SwipeAction
        key={item.title}
        icon={item.icon}
        kind={item.isDanger ? 'destructive' : undefined}
        onPress={item.onPress}
      >
        {item.title}
      </SwipeAction>
    ) : (
      []
    ),
  )

interface SwipeActionProps {
  children: ComponentChildren
  onPress: (event: MouseEvent) => void
  icon?: IconName
  kind?: 'action' | 'destructive'
  /** In milliseconds: the row stays open for so long after the press. */
  delay?: number
}

export const SwipeAction = ({ children, onPress, icon, kind, delay }: SwipeActionProps) => (
  <button
    type="button"
    class={classes('ui-swipe-action', kind && `ui-swipe-action--${kind}`)}
    swipe-menu-delay-deactivation={delay}
    onClick={onPress}
  >
    {icon && <Icon name={icon} />}
    {children}
  </button>
)
