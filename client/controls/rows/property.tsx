import './property.css'
import type { ComponentChildren, HTMLAttributes } from 'preact'
import { classes, Icon, type IconName, tip } from '#client/ui'

interface PropertyProps {
  name: string
  icon?: IconName
  /** What belongs there. */
  hint?: string | undefined
  /** What a press on the name leads to. */
  onNamePress?: (event: MouseEvent) => void
  children: ComponentChildren
}

/** A name and a value, whatever its type: all values begin on one edge and grow downwards. */
export const Property = ({ name, icon, hint, onNamePress, children }: PropertyProps) => {
  const Name = onNamePress ? 'button' : 'span'
  return (
    <div class="ui-property">
      <Name type={onNamePress && 'button'} class="ui-property__name" onClick={onNamePress} {...tip(hint)}>
        {icon && <Icon name={icon} />}
        <span class="ui-truncate" dir="auto">
          {name}
        </span>
      </Name>
      {children}
    </div>
  )
}

interface PropertyValueProps {
  /** `text` wraps and stands on the first line of the name, `rows` holds lines of its own. */
  kind?: 'text' | 'rows'
  /** Nothing happens at a press. */
  isFixed?: boolean
  /** A label presses the control in it, a button opens something. */
  tag?: 'div' | 'label' | 'button'
}

/** The frame of a value, as every row draws it. Takes `ref` and every native attribute besides. */
export const PropertyValue = ({
  kind,
  isFixed,
  tag: Tag = 'div',
  class: added,
  ...native
}: PropertyValueProps & HTMLAttributes<HTMLElement>) => (
  <Tag
    {...(Tag === 'button' && { type: 'button' })}
    {...(native as object)}
    class={classes(
      'ui-property__value',
      kind && `ui-property__value--${kind}`,
      isFixed && 'ui-property__value--fixed',
      added as string,
    )}
  />
)
