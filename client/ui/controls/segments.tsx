import './segments.css'
import type { VNode } from 'preact'
import { component } from '#client/core'
import { tip } from '../marks/tooltip'

interface SegmentsProps<T extends string | boolean> {
  label: string
  value: T
  options: readonly { value: T; title: string; hint?: string }[]
  onChange: (value: T) => void
}

/** One of two or three, all in sight. The arrow keys move between them. */
export const Segments = component<SegmentsProps<string | boolean>>(
  'tavrikSegments',
  ({ label$, value$, options$, onChange }) => {
    const steps: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }
    function move(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
      const step = steps[event.key]
      if (!step) return
      event.preventDefault()
      const options = options$.getValue()
      const index = options.findIndex(({ value }) => value === value$.getValue()) + step
      const next = options.at(index % options.length)
      if (next) onChange(next.value)
      const buttons = event.currentTarget.querySelectorAll('button')
      buttons[(index + buttons.length) % buttons.length]?.focus()
    }
    return () => (
      <div class="tavrik-segments" role="radiogroup" aria-label={label$.getValue()} onKeyDown={move as never}>
        {options$.getValue().map(({ value, title, hint }) => (
          // biome-ignore lint/a11y/useSemanticElements: one of them is pressed, not filled
          <button
            key={String(value)}
            type="button"
            role="radio"
            aria-checked={value === value$.getValue()}
            tabIndex={value === value$.getValue() ? 0 : -1}
            {...(hint && tip(hint))}
            onClick={() => value !== value$.getValue() && onChange(value)}
          >
            {title}
          </button>
        ))}
      </div>
    )
  },
) as <T extends string | boolean>(props: SegmentsProps<T>) => VNode
