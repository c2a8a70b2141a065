/** A menu of actions beside a control. On phones it is a sheet from the bottom edge. */
import './menu.css'
import type { ComponentChildren, VNode } from 'preact'
import { carryOut, component, device, directive, text } from '#client/core'
import { DialogContainerContext } from '../dialog/container'
import { defineDialog } from '../dialog/dialog'
import { DialogToggle } from '../dialog/toggle'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { Key } from '../marks/count'
import { classes } from '../styles/classes'
import { moveByKeys } from './move-by-keys'

export interface MenuItem {
  title: string
  onPress?: () => unknown
  icon?: IconName
  /** A name of the palette or a stored colour, for the icon. */
  color?: string
  /** A second line that explains it. */
  subtitle?: string
  /** At the end: the present value. */
  value?: string
  /** The keys that do the same, where there is a keyboard. */
  keys?: string
  /** For one of several to choose from: whether it is the present one. Where the menu stays open there can be many. */
  isSelected?: boolean
  isDisabled?: boolean
  /** It removes work. */
  isDanger?: boolean
  /** It leads on to another dialog. */
  hasMore?: boolean
  staysOpen?: boolean
}
/** What is false is left out, and so is a line that would part nothing. */
export type MenuItems = readonly (MenuItem | 'line' | false | null | undefined)[]

interface MenuProps {
  /** Called while the menu is drawn, so that it follows what it reads. */
  items: () => MenuItems
  /** On phones, where the sheet lies far from what it is about. */
  heading?: ComponentChildren
}

/** For code without a control of its own: `dialogs.show(MenuDialog, { items }, { toggleElement })`. */
export const MenuDialog = defineDialog<MenuProps>(
  'tavrikUiMenu',
  {
    mode: 'dropdown',
    showHeader: false,
    // Its items answer keys, too.
    bringsField: true,
    showDropdownArrow: false,
    maxWidthInDropdownMode: device.isPhone ? null : 350,
    windowClassNames: ['tavrik-ui-action-sheet-window'],
  },
  ({ items, heading$ }, scope, $dialog) => {
    const container = scope.find(DialogContainerContext)
    /** While it closes it can still be pressed, such as by a double click. */
    let isAnswered = false
    const press = ({ staysOpen, onPress }: MenuItem) => {
      if (isAnswered) return
      if (!staysOpen) {
        isAnswered = true
        // Now, and not when the menu is gone: the action may open a dialog, which gives the focus back one day.
        container?.returnFocus()
        void $dialog.cancel()
      }
      const work = onPress?.()
      if (work instanceof Promise) carryOut(work)
    }
    const moves = directive(moveByKeys)
    return () => (
      <div class="tavrik-ui-menu">
        {device.isPhone && heading$.getValue() && (
          <header class="tavrik-ui-menu__heading">{heading$.getValue()}</header>
        )}
        <div class="tavrik-ui-menu__items" role="menu" ref={moves}>
          <MenuEntries items={items()} onPress={press} />
        </div>
        {device.isPhone && <CancelItem onPress={() => void $dialog.cancel()} />}
      </div>
    )
  },
)

/** For a menu that stands in a page: what belongs into its element with the role `menu`. */
export const MenuEntries = ({ items, onPress }: { items: MenuItems; onPress: (item: MenuItem) => void }) => (
  <>
    {withoutLooseLines(items).map((item, index) =>
      item === 'line' ? <hr key={index} /> : <Item key={item.title} {...item} onPress={() => onPress(item)} />,
    )}
  </>
)

function withoutLooseLines(items: MenuItems): readonly (MenuItem | 'line')[] {
  const present = items.filter(item => item !== null && item !== undefined && item !== false)
  const parts = (index: number) =>
    index > 0 && present[index - 1] !== 'line' && present.slice(index).some(item => item !== 'line')
  return present.filter((item, index) => item !== 'line' || parts(index))
}

function Item({
  title,
  onPress,
  icon,
  color,
  subtitle,
  value,
  keys,
  isSelected,
  isDisabled,
  isDanger,
  hasMore,
  staysOpen,
}: MenuItem) {
  const selectableRole = staysOpen ? 'menuitemcheckbox' : 'menuitemradio'
  return (
    <button
      type="button"
      {...(isSelected === undefined ? { role: 'menuitem' } : { role: selectableRole, 'aria-checked': isSelected })}
      class={classes('ui-menu__item', isDanger && 'ui-menu__item--danger')}
      disabled={isDisabled}
      onClick={onPress}
    >
      {icon && <Icon name={icon} color={color} />}
      <span class="tavrik-ui-menu__text" dir="auto">
        {title}
        {subtitle && <span class="tavrik-ui-menu__subtitle">{subtitle}</span>}
      </span>
      {value && <span class="ui-key">{value}</span>}
      {keys && !device.isPhone && <Key>{keys === 'Del' ? text('UI.DELETE_KEY') : keys}</Key>}
      {isSelected && <Icon name="check" />}
      {hasMore && <Icon name="chevron-right" />}
    </button>
  )
}

/** A sheet covers what people came from: here is the way back, within reach of the thumb. */
export const CancelItem = ({ onPress }: { onPress: () => void }) => (
  <button type="button" class="tavrik-ui-menu__cancel" onClick={onPress}>
    {text('BUTTONS.CANCEL')}
  </button>
)

interface MenuToggleProps extends MenuProps {
  /** The control: one element or a `Button`. */
  children: VNode
  /** Below the end of a wide control, where its value stands. */
  isAtEnd?: boolean
}

/**
 *     <MenuToggle items={() => [{ title: text('RENAME'), icon: 'pencil', onPress: rename }, 'line', canArchive &&
 * archiveItem]}>
 *       <Button icon="dots" label={text('MORE')} />
 *     </MenuToggle>
 */
export const MenuToggle = component<MenuToggleProps>(
  'tavrikUiMenuToggle',
  ({ items, heading$, children$, isAtEnd$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const opens = () =>
      dialogs.createDialog(
        MenuDialog,
        { items, heading: heading$.getValue() },
        isAtEnd$.getValue() ? { preferredDropdownPositionX: 'left' } : {},
      )
    return () => (
      <DialogToggle opens={opens} on="press">
        {children$.getValue()}
      </DialogToggle>
    )
  },
)
