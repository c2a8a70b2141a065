/**
 * What people type right after they have created something, before the field stands there that it is meant for. An
 * unseen field takes it: keys that nobody listens for are lost, or press what has the focus, and compositions need one.
 * What is typed ahead of a dialog is held beside it.
 */
import { insertTextAtCaretPosition, type Scope } from '#client/core'
import { takeFollowingLines } from '../dialog/typed-ahead'

/** In milliseconds: what is not there by then has not come into being. */
const maxWaitMs = 30_000

let held: { uuid: string; field: HTMLTextAreaElement; life: Scope } | undefined

/** Call it within the press that creates. `scope` outlives the screen on which that happens; `typed` came before. */
export function holdTypingFor(uuid: string, scope: Scope, typed = ''): void {
  if (held) takeTypingFor(held.uuid)
  const field = document.createElement('textarea')
  field.setAttribute('aria-hidden', 'true')
  field.value = typed + takeFollowingLines()
  // In the middle of the window, since browsers scroll to where somebody types.
  Object.assign(field.style, {
    position: 'fixed',
    top: '50%',
    width: '1px',
    height: '1px',
    padding: '0',
    border: '0',
    opacity: '0',
    pointerEvents: 'none',
  })
  const life = scope.child('typing ahead')
  held = { uuid, field, life }
  life.own(() => field.remove())
  life.listen<KeyboardEvent>(field, 'keydown', event => {
    // Nothing that is typed here is a shortcut of the screen behind it.
    event.stopPropagation()
    if (event.key === 'Tab') event.preventDefault()
    // Whoever wants to go elsewhere is not to be held where nothing comes.
    if (['Tab', 'Escape'].includes(event.key) && !field.value) takeTypingFor(uuid)
  })
  life.after(maxWaitMs, () => takeTypingFor(uuid))
  document.body.append(field)
  field.focus({ preventScroll: true })
}

/** Whether somebody who has just created it still waits for its field. */
export const isTypingHeldFor = (uuid: string | undefined): boolean =>
  held !== undefined && held.uuid === uuid && (held.field.value !== '' || held.field === document.activeElement)

/** What was typed since, with its lines. */
export function takeTypingFor(uuid: string): string {
  if (held?.uuid !== uuid) return ''
  const { field, life } = held
  held = undefined
  const { value } = field
  life.end()
  return value
}

/** Once its field has the focus. */
export function insertTypingFor(uuid: string): void {
  const typed = takeTypingFor(uuid)
  if (typed) insertTextAtCaretPosition(typed)
}
