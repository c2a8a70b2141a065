import './slider.css'
import type { TargetedPointerEvent } from 'preact'
import { component, ObservableValue, text } from '#client/core'
import { classes } from '../styles/classes'
import { steppedBy, type TrackProps } from './slider'
import { type Knob, knobAt, moveKnob, ratioOf, type Scale, valueAt } from './track'

interface RangeProps extends TrackProps {
  lower$: ObservableValue<number>
  upper$: ObservableValue<number>
}

/** Two values on a track from `min` to `max`, which is 100 unless given. A press takes the nearer knob. */
export const Range = component<RangeProps>(
  'tavrikUiRange',
  ({ lower$, upper$, label$, min$, max$, isInteger$, isReadOnly$ }) => {
    const values = { lower: lower$, upper: upper$ }
    const activeKnob$ = ObservableValue<Knob | null>(null)
    const scale = (): Scale => ({
      min: min$.getValue() ?? 0,
      max: max$.getValue() ?? 100,
      isInteger: isInteger$.getValue(),
    })
    const ratio = (knob: Knob) => ratioOf(values[knob].getValue(), scale())

    const set = (knob: Knob, next: number) => {
      const moved = moveKnob(knob, next, { lower: lower$.getValue(), upper: upper$.getValue() })
      if (moved.value !== undefined) values[knob].setValue(moved.value)
      return moved.knob
    }

    const ratioAt = (track: Element, { clientX }: PointerEvent) => {
      const { left, width } = (track.firstElementChild as Element).getBoundingClientRect()
      const ratio = (clientX - left) / width
      return getComputedStyle(track).direction === 'rtl' ? 1 - ratio : ratio
    }
    const follow = (event: TargetedPointerEvent<HTMLElement>) => {
      const knob = activeKnob$.getValue()
      const ratio = ratioAt(event.currentTarget, event)
      // A hidden track has no width, and so no place.
      if (knob && Number.isFinite(ratio)) activeKnob$.setValue(set(knob, valueAt(ratio, scale())))
    }
    const press = (event: TargetedPointerEvent<HTMLElement>) => {
      if (isReadOnly$.getValue() || event.button !== 0) return
      const track = event.currentTarget
      const knob = knobAt(ratioAt(track, event), ratio('lower'), ratio('upper'))
      activeKnob$.setValue(knob)
      track.setPointerCapture(event.pointerId)
      track.querySelector<HTMLElement>(`[data-knob=${knob}]`)?.focus()
      event.preventDefault()
      follow(event)
    }
    const release = () => activeKnob$.setValue(null)

    const drawKnob = (knob: Knob) => {
      const { min, max } = scale()
      const step = (event: KeyboardEvent) => {
        const next = isReadOnly$.getValue() ? undefined : steppedBy(event, values[knob].getValue(), scale())
        if (next !== undefined) set(knob, next)
      }
      return (
        <span
          role="slider"
          tabIndex={0}
          data-knob={knob}
          class={classes('tavrik-ui-range__knob', activeKnob$.getValue() === knob && 'tavrik-ui-range__knob--active')}
          style={{ insetInlineStart: `${ratio(knob) * 100}%` }}
          aria-label={text(knob === 'lower' ? 'UI.RANGE.LOWER' : 'UI.RANGE.UPPER', { name: label$.getValue() })}
          aria-valuemin={min}
          aria-valuemax={max}
          aria-valuenow={values[knob].getValue()}
          aria-readonly={isReadOnly$.getValue()}
          onKeyDown={step}
        />
      )
    }

    return () => (
      <div
        class={classes('tavrik-ui-range ui-range', isReadOnly$.getValue() && 'tavrik-ui-range--readonly')}
        onPointerDown={press}
        onPointerMove={follow}
        onPointerUp={release}
        onPointerCancel={release}
      >
        <div class="tavrik-ui-range__bar">
          <div
            class="tavrik-ui-range__bar__highlighted"
            style={{
              insetInlineStart: `${ratio('lower') * 100}%`,
              width: `${(ratio('upper') - ratio('lower')) * 100}%`,
            }}
          />
          {drawKnob('lower')}
          {drawKnob('upper')}
        </div>
      </div>
    )
  },
)
