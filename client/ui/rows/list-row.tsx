import './rows.css'
import type { ComponentChildren, HTMLAttributes } from 'preact'
import { linkTo } from '#client/core'
import { pressOnce } from '../button/press'
import type { Bound } from '../controls/bound'
import { Checkbox, Switch } from '../controls/box'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { classes } from '../styles/classes'
import { showsTap } from '../touch/tapped'

export interface ListRowProps extends Omit<HTMLAttributes<HTMLElement>, 'title' | 'onClick' | 'icon'> {
  title?: ComponentChildren
  superTitle?: ComponentChildren
  subTitle?: ComponentChildren
  icon?: IconName
  /** Instead of an icon: a face, a tile. */
  left?: ComponentChildren
  /** The present value, or a control that has the row to itself. */
  right?: ComponentChildren
  /** While a promise that it answers with is under way, a row that is a button turns and takes no second press. */
  onPress?: (event: MouseEvent) => unknown
  href?: string
  /** What a press leads to, shown by a mark at the end. */
  opens?: 'page' | 'dropdown'
  /** Actions are written in the colour of what they do; the others tell how something stands. */
  kind?: 'action' | 'destructive' | 'success' | 'information' | 'warning' | 'error'
  /** It is the one chosen among its neighbours. */
  isSelected?: boolean
  isDisabled?: boolean
  /** Buttons of its own beside what is pressed. */
  actions?: ComponentChildren
  /** A label makes a press anywhere in the row one on the control at its end. A button is for a toggle around it. */
  tag?: 'div' | 'label' | 'li' | 'button'
  /** In the place of the title, for rows with columns. */
  children?: ComponentChildren
}

/**
 * One line of a section. With `onPress` or `href` all of it can be pressed. Takes `ref` and every ARIA attribute
 * besides.
 */
export function ListRow(props: ListRowProps) {
  const {
    title,
    superTitle,
    subTitle,
    icon,
    left,
    right,
    onPress,
    href,
    opens,
    kind,
    isSelected,
    isDisabled,
    actions,
    tag,
    children,
    class: added,
    ...native
  } = props
  const Tag = tag ?? (href !== undefined ? 'a' : onPress ? 'button' : 'div')
  const isPressed = Tag !== 'div' && Tag !== 'li'
  const press = {
    ...(Tag === 'a' && linkTo(href ?? '')),
    ...(Tag === 'button' && { type: 'button', disabled: isDisabled }),
    ...(isPressed && showsTap(100)),
    'aria-current': isSelected || undefined,
    onClick: onPress && Tag === 'button' ? pressOnce(onPress) : onPress,
    ...native,
  }
  const look = classes(
    'tavrik-ui-list__row',
    isPressed && 'tavrik-ui-list__row--selectable',
    'ui-row',
    kind && `ui-row--${kind}`,
    added as string,
  )
  const content = (
    <>
      {icon ? <Icon name={icon} /> : left}
      <span class="ui-row__main">
        {superTitle && <span class="ui-row__sub">{superTitle}</span>}
        <span class="ui-row__title ui-edge" dir="auto">
          {title}
        </span>
        {children}
        {subTitle && <span class="ui-row__sub">{subTitle}</span>}
      </span>
      {(right || opens || isSelected) && (
        <span class="ui-row__end">
          {right}
          {isSelected && <Icon name="check" />}
          {opens && <DisclosureIndicator mode={opens} />}
        </span>
      )}
    </>
  )
  if (!actions) {
    return (
      <Tag {...(press as object)} class={look}>
        {content}
      </Tag>
    )
  }
  // A button inside of a button can't be reached, so here only a part of the row is one.
  return (
    <div class={classes(look, 'ui-row--split')}>
      <Tag {...(press as object)} class="ui-row__press">
        {content}
      </Tag>
      <span class="ui-row__end">{actions}</span>
    </div>
  )
}

/** Says what a press leads to: a page that slides in, or a list that drops down. */
export const DisclosureIndicator = ({ mode }: { mode: 'page' | 'dropdown' }) => (
  <Icon name={mode === 'page' ? 'chevron-right' : 'selector'} />
)

type SwitchRowProps = Bound<boolean> & Pick<ListRowProps, 'title' | 'subTitle' | 'icon' | 'isDisabled'>

/** A setting that takes effect at once. A press anywhere in the row switches it. */
export const SwitchRow = ({ title, subTitle, icon, isDisabled, ...bound }: SwitchRowProps) => (
  <ListRow
    tag="label"
    title={title}
    subTitle={subTitle}
    icon={icon}
    right={<Switch {...(bound as Bound<boolean>)} isDisabled={isDisabled} />}
  />
)

/** Yes or no in a form that is saved, or one of several to select. */
export const CheckboxRow = ({ title, subTitle, icon, isDisabled, ...bound }: SwitchRowProps) => (
  <ListRow
    tag="label"
    title={title}
    subTitle={subTitle}
    icon={icon}
    right={<Checkbox {...(bound as Bound<boolean>)} isDisabled={isDisabled} />}
  />
)
