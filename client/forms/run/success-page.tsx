import './form.css'
import { component, directive, text } from '#client/core'
import { Button, classes, isFocusFree } from '#client/ui'
import type { SuccessPage } from '#shared/forms/pages'
import { MarkdownText } from '../controls/markdown-text'

interface SuccessPageViewProps {
  successPage: SuccessPage
  onRestart: () => void
}

/** What people read when a form was sent. */
export const SuccessPageView = component<SuccessPageViewProps>(
  'tavrikFormSuccessPage',
  ({ successPage$, onRestart }) => {
    // The button that had the focus went with the questions.
    const takesFocus = directive((element: HTMLElement) => {
      if (isFocusFree()) element.focus()
      return undefined
    })
    return () => {
      const page = successPage$.getValue()
      return (
        <div
          class={classes('tavrik-form', page.centered && 'tavrik-form--centered')}
          role="status"
          tabIndex={-1}
          ref={takesFocus}
        >
          <header class="tavrik-form__head">
            <h1 dir="auto">{page.title}</h1>
            <MarkdownText text={page.text} />
          </header>
          <footer class="tavrik-form__foot">
            {page.offerToRestartForm && (
              <Button size="l" onPress={onRestart}>
                {text('FORM.RESTART')}
              </Button>
            )}
          </footer>
        </div>
      )
    }
  },
)
