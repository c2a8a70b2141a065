import { component, tavrikIsOnMobile, text } from '#client/core'

/** Takes the sign of what is typed away, or puts one before it. */
function changeSign(input: HTMLInputElement): void {
  const typed = input.value.trim()
  input.value = typed.startsWith('-') ? typed.slice(1) : `-${typed.replace(/^\+/, '')}`
  input.dispatchEvent(new InputEvent('input', { bubbles: true }))
}

const keepFocus = (event: Event) => {
  event.preventDefault()
  event.stopPropagation()
}

/**
 * Stands beside a field for numbers, in the same element. The number keys of iPhones and of some other phones have no
 * minus.
 */
export const SignKey = component<{ style?: Record<string, string> }>(
  'tavrikSignKey',
  ({ style$ }) =>
    () =>
      tavrikIsOnMobile && (
        <button
          type="button"
          class="ui-sign-key"
          style={style$.getValue()}
          tabIndex={-1}
          aria-label={text('UI.INPUT.SIGN')}
          onMouseDown={keepFocus}
          onClick={event => {
            event.stopPropagation()
            const input = event.currentTarget.parentElement?.querySelector('input')
            if (input) changeSign(input)
          }}
        >
          ±
        </button>
      ),
)
