import './slider.css'
import { component, type ObservableValue } from '#client/core'
import { classes } from '../styles/classes'
import { type BoundControl, type BoundInside, change } from './bound'
import { clamp, keyStep, ratioOf, type Scale, valueAt } from './track'

export interface TrackProps {
  label: string
  /** 0, where nothing is said. */
  min?: number
  max?: number
  isInteger?: boolean
  isReadOnly?: boolean
}

interface SliderProps extends TrackProps {
  /** Nobody has chosen the value yet. A press does, also where the knob is. */
  isUnset?: boolean
  /** True while the knob is being moved by hand. */
  isActive$?: ObservableValue<boolean>
  /** Hears of the last value once the knob is let go. */
  onRelease?: (value: number) => void
}

/** One value on a track from `min` to `max`, which is 1 unless given. */
export const Slider = component<BoundInside<number> & SliderProps>('tavrikUiSlider', props => {
  const { value$, label$, min$, max$, isInteger$, isReadOnly$, isActive$, isUnset$, onRelease } = props
  const scale = (): Scale => ({
    min: min$.getValue() ?? 0,
    max: max$.getValue() ?? 1,
    isInteger: isInteger$.getValue(),
  })
  const press = (event: PointerEvent) => {
    if (event.button === 0) isActive$.setValue(true)
  }
  const release = () => {
    if (!isActive$.getValue()) return
    isActive$.setValue(false)
    if (isUnset$.getValue()) change(props, value$.getValue())
    onRelease(value$.getValue())
  }
  const step = (event: KeyboardEvent) => {
    const next = steppedBy(event, value$.getValue() || 0, scale())
    if (next !== undefined) change(props, next)
  }
  return () => {
    const isReadOnly = isReadOnly$.getValue()
    const { min, max } = scale()
    return (
      <input
        type="range"
        class={classes(
          'tavrik-ui-slider ui-slider',
          isReadOnly && 'tavrik-ui-slider--readonly ui-slider--readonly',
          isUnset$.getValue() && 'ui-slider--unset',
        )}
        aria-label={label$.getValue()}
        aria-readonly={isReadOnly}
        min={min}
        max={max}
        step="any"
        value={value$.getValue()}
        style={{ '--ui-value': `${ratioOf(value$.getValue(), scale()) * 100}%` }}
        onInput={event => change(props, valueAt(ratioOf(event.currentTarget.valueAsNumber, { min, max }), scale()))}
        onKeyDown={isReadOnly ? event => event.key !== 'Tab' && event.preventDefault() : step}
        onPointerDown={press}
        onPointerUp={release}
        onPointerCancel={release}
      />
    )
  }
}) as BoundControl<number, SliderProps>

const directions: Partial<Record<string, 1 | -1>> = { ArrowUp: 1, ArrowDown: -1, ArrowRight: 1, ArrowLeft: -1 }

/** The value that an arrow key leads to; nothing for other keys. Sideways it follows the direction of reading. */
export function steppedBy(event: KeyboardEvent, value: number, scale: Scale): number | undefined {
  const direction = directions[event.key]
  if (!direction) return undefined
  event.preventDefault()
  const isSideways = event.key === 'ArrowRight' || event.key === 'ArrowLeft'
  const isMirrored = isSideways && getComputedStyle(event.currentTarget as Element).direction === 'rtl'
  return clamp(value + direction * (isMirrored ? -1 : 1) * keyStep(scale), scale)
}
