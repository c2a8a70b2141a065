import './check.css'
import './switch.css'
import type { ComponentChildren } from 'preact'
import { component, type Live } from '#client/core'
import { tip } from '../marks/tooltip'
import { classes } from '../styles/classes'
import { type BoundControl, type BoundInside, change } from './bound'

export interface BoxProps {
  /** Names it where no word stands beside it and no row around it does. */
  label?: string
  /** What a press does, where the name doesn't say it. */
  hint?: string | undefined
  isDisabled?: boolean
  /** It only shows its value: the row around it is what people press. */
  isReadOnly?: boolean
}

interface CheckboxProps extends BoxProps {
  /** Round: it completes a task. */
  isTask?: boolean
  /** Standing on its corner: a task that marks a date. */
  isMilestone?: boolean
  /** Nothing changes its value, and no row around it either. It looks as it does for others. */
  isFixed?: boolean
  /** Some are chosen and some are not. */
  isMixed?: boolean
  /** The words beside it, which can be pressed as well. */
  children?: ComponentChildren
}

/** Takes effect at once. In a form that is saved use a `Checkbox`. */
export const Switch = component<BoundInside<boolean> & BoxProps>('tavrikUiSwitch', props => () => (
  <input
    type="checkbox"
    role="switch"
    class="tavrik-ui-switch ui-switch"
    aria-checked={Boolean(props.value$.getValue())}
    checked={props.value$.getValue()}
    {...attributesOf(props)}
    onChange={event => change(props, event.currentTarget.checked)}
  />
)) as BoundControl<boolean, BoxProps>

/** Square, it answers yes or no or selects. */
export const Checkbox = component<BoundInside<boolean> & CheckboxProps>('tavrikUiCheckbox', props => () => (
  <Beside words={props.children$.getValue()}>
    <input
      type="checkbox"
      class={classes(
        'tavrik-ui-checkbox ui-check',
        props.isTask$.getValue() && 'ui-check--task',
        props.isMilestone$.getValue() && 'ui-check--milestone',
      )}
      checked={props.value$.getValue()}
      indeterminate={Boolean(props.isMixed$.getValue())}
      aria-disabled={props.isFixed$.getValue() || undefined}
      {...attributesOf(props)}
      onChange={event => change(props, event.currentTarget.checked)}
    />
  </Beside>
)) as BoundControl<boolean, CheckboxProps>

/** A control with its words: a press on either counts. */
export const Beside = ({ words, children }: { words?: ComponentChildren; children: ComponentChildren }) =>
  words ? (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is its child
    <label class="ui-choice">
      {children}
      <span>{words}</span>
    </label>
  ) : (
    children
  )

export function attributesOf({ label$, hint$, isDisabled$, isReadOnly$ }: Live<BoxProps>) {
  const isReadOnly = isReadOnly$.getValue()
  return {
    'aria-label': label$.getValue(),
    ...tip(hint$.getValue() ?? label$.getValue()),
    disabled: isDisabled$.getValue(),
    tabIndex: isReadOnly ? -1 : undefined,
    // Let through to the row. A click that is taken and prevented would set the box back after the row has changed it.
    style: isReadOnly ? { pointerEvents: 'none' as const } : undefined,
  }
}
