import './place-menu.css'
import { tavrikIsOnMobilePhone, text } from '#client/core'
import { MenuDialog, type MenuItems } from '#client/ui'

interface PlaceMenuProps {
  name: string
  /** A line about what is in it. Its room is kept while it is empty. */
  facts?: string
  items: () => MenuItems
}

const orNothing = (items: MenuItems): MenuItems =>
  items.some(item => item && item !== 'line') ? items : [{ title: text('PLACE_MENU.NOTHING'), isDisabled: true }]

export const placeMenuOptions = {
  ...MenuDialog.options,
  title: () => text('PLACE_MENU.ACTIONS'),
  // Its last items archive and delete: above the line that ends it, nobody would look for more.
  maxHeightInDropdownMode: null,
}

/** The menu of a list or a workspace. */
export function PlaceMenu({ name, facts, items }: PlaceMenuProps) {
  const line = facts !== undefined && <p class="tavrik-place-menu__facts ui-truncate">{facts}</p>
  const heading = (
    <div class="tavrik-place-menu__heading">
      <p class="ui-truncate" dir="auto">
        {name}
      </p>
      {line}
    </div>
  )
  return (
    <>
      <MenuDialog items={() => orNothing(items())} heading={heading} />
      {!tavrikIsOnMobilePhone && line && <footer class="tavrik-place-menu__footer">{line}</footer>}
    </>
  )
}
