import './keyboard-button.css'
import type { ButtonHTMLAttributes } from 'preact'

interface KeyboardButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  label: string
  onPress: (event: MouseEvent) => unknown
}

/**
 * For keys and screen readers, beside words that a pointer presses: a button around them would swallow their links. It is not
 * seen, but for the ring of the focus around the positioned element in which both stand.
 */
export const KeyboardButton = ({ label, onPress, ...native }: KeyboardButtonProps) => (
  <button
    type="button"
    class="ui-keyboard-button"
    aria-label={label}
    onClick={event => void onPress(event)}
    {...native}
  />
)

/**
 * For the button beside a text that is edited in its place. The editor has the focus before the key arrives, so that it writes
 * there: else the first space of a sentence would press the button, and what stood before it would be lost.
 */
export const beginsByKey = (begin: () => unknown) => (event: KeyboardEvent) => {
  if (event.target !== event.currentTarget || event.ctrlKey || event.metaKey || event.altKey) return
  const isPress = ['Enter', 'F2', ' '].includes(event.key)
  if (!isPress && event.key.length !== 1) return
  if (isPress) event.preventDefault()
  begin()
}
