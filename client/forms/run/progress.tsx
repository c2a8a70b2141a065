import { component, type Observable, text } from '#client/core'
import type { FormProgress } from '#shared/forms/demands'

/** How many of the required questions are answered. Stays in sight while the page scrolls. */
export const Progress = component<{ progress$: Observable<FormProgress | null> }>(
  'tavrikFormProgress',
  ({ progress$ }) =>
    () => {
      const { requiredDone: done = 0, requiredTotal: total = 0 } = progress$.getValue() ?? {}
      if (!total) return null
      const percent = Math.ceil((done / total) * 100)
      const left = total - done
      return (
        <div class="tavrik-form__progress" title={left ? text('FORM.REQUIRED_LEFT', { count: left }) : undefined}>
          <span
            class="ui-progress"
            role="progressbar"
            aria-label={text('FORM.PROGRESS')}
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={percent}
          >
            <span style={{ width: `${percent}%` }} />
          </span>
          <span class="ui-meta">{text('FORM.REQUIRED_DONE', { done, total })}</span>
        </div>
      )
    },
)
