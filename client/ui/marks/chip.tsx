import './marks.css'
import type { ComponentChildren } from 'preact'
import { component, text } from '#client/core'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'

interface ChipProps {
  /** A name of the palette or the colour that is stored with the category. */
  color?: string
  icon?: IconName
  children: ComponentChildren
}

/** A value out of a fixed set: a stage, a type, a tag. Free text, numbers, dates and people are never chips. */
export const Chip = ({ color, icon, children }: ChipProps) => (
  <span class="ui-chip" data-color={color}>
    {icon && <Icon name={icon} />}
    <span class="ui-truncate" dir="auto">
      {children}
    </span>
  </span>
)

/** The title of a group begins with it: a category there is a dot and a word. */
export const Dot = ({ color }: { color?: string }) => <span class="ui-dot" data-color={color} />

interface PickedProps {
  name: string
  onRemove: () => void
  /** A face or an icon before the name. */
  children?: ComponentChildren
}

/** Something that was chosen and stands in a field, ready to be taken out again. */
export const Picked = component<PickedProps>('tavrikUiPicked', ({ name$, children$, onRemove }) => () => (
  <span class="ui-picked">
    {children$.getValue()}
    <span class="ui-truncate" dir="auto">
      {name$.getValue()}
    </span>
    <button type="button" aria-label={text('UI.PICKED.REMOVE', { name: name$.getValue() })} onClick={onRemove}>
      <Icon name="x" />
    </button>
  </span>
))
