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
