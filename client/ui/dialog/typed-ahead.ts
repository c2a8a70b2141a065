/**
 * What somebody types after the press that opens a dialog, and before its first field is there, is typed into that field.
 * Text that is typed into another field meanwhile stays there.
 */
import { insertTextAtCaretPosition, isSomeKindOfInput, isTextField, pressKey } from '#client/core'
import { takeTypedOver } from '../input/autofocus'
import { reachable } from './focus'

/** In milliseconds. Whoever has typed nothing by then expects no field; what was typed waits for one that is slow to come. */
const [maxWaitMs, maxWaitWithTextMs] = [5000, 30_000]

export interface TypedAhead {
  /** The dialog stands. Not every one brings a field, perhaps after it has loaded something. */
  hasOpened(bringsField: boolean): void
  end(): void
  /** None comes: what was typed belongs to the field that was left, if one was. */
  giveBack(): void
}

/** Lines behind an Enter, while that is carried out: what it opens or creates at once gets them. */
let following = ''
export function takeFollowingLines(): string {
  const lines = following
  following = ''
  return lines
}
let heldBefore: { typing: TypedAhead; signal: AbortSignal } | undefined

/**
 * For a press whose dialog can open only once more code is there. The next dialog that opens gets what was typed, also
 * in the field that was left by Enter. Call what it returns as soon as none can come any more.
 */
export function holdTypingForNextDialog(leftField?: Element): () => void {
  heldBefore = undefined
  const listening = new AbortController()
  const held = { typing: holdTyping(listening, leftField), signal: listening.signal }
  heldBefore = held
  return () => {
    if (heldBefore === held) held.typing.giveBack()
  }
}

/**
 * For a press that brings a field, or a dialog with one, whose code may have to come first. `typed` came before. After an
 * Enter the field that was left still has the focus for a while.
 */
export function holdTypingForNextField(typed = '', leftField?: Element): () => void {
  following += typed
  const letGo = holdTypingForNextDialog(leftField)
  heldBefore?.typing.hasOpened(true)
  return letGo
}

/** For cells of a table that were pasted before there was a field: the next one gets them as if they were pasted now. */
export function holdPasteForNextField(pasted: string): void {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  function paste(): void {
    const field = document.activeElement
    if (listening.signal.aborted || !isTextField(field)) return
    listening.abort()
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    const event = new Event('paste', { bubbles: true, cancelable: true })
    // Not every browser takes it from the constructor of a `ClipboardEvent`.
    Object.defineProperty(event, 'clipboardData', { value: clipboardData })
    if (field.dispatchEvent(event)) insertTextAtCaretPosition(pasted)
  }
  addEventListener('focusin', () => queueMicrotask(paste), options)
  addEventListener('pointerdown', () => listening.abort(), options)
}

/** Enter may end its text: that of a line for new entries, for instance. */
const isLine = (element: Element | null): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLInputElement || element?.matches('textarea.tavrik-ui-dynamic-input') === true

/** In the field of a message Enter sends it, in others it begins a paragraph. */
async function pourIntoEditor(text: string, element: HTMLElement): Promise<void> {
  const [first, ...others] = text.split('\n')
  if (first) insertTextAtCaretPosition(first)
  for (const line of others) {
    // What the field finds for its text is drawn before Enter chooses among it.
    await undefined
    const isFree = pressKey(element, 'Enter')
    if (isFree || line) insertTextAtCaretPosition(isFree ? `\n${line}` : line)
  }
}

/** As if it were typed: undo and the field's own listeners know of it. */
async function pour(text: string, element: HTMLElement): Promise<void> {
  if (element.isContentEditable) {
    await pourIntoEditor(text, element)
    return
  }
  const [line = '', ...others] = isLine(element) ? text.split('\n') : [text]
  if (line && element instanceof HTMLInputElement && takeTypedOver(element)) element.select()
  if (line) insertTextAtCaretPosition(line)
  if (!others.length) return
  // What the line finds is drawn before Enter chooses among it.
  await undefined
  following = others.join('\n')
  const isFree = pressKey(element, 'Enter')
  if (isFree && element instanceof HTMLTextAreaElement) {
    insertTextAtCaretPosition(`\n${takeFollowingLines()}`)
    return
  }
  // Some dialogs lead to their next field by it.
  const next = document.activeElement
  if (isLine(next) && isTextField(next) && !next.value) {
    const rest = takeFollowingLines()
    if (rest) await pour(rest, next)
  } else setTimeout(takeFollowingLines)
}

/** Tab leads on to the next field. Where that is a button, what was typed behind it presses nothing. */
async function pourIntoFields(typed: string, first: HTMLElement): Promise<void> {
  const [text = '', ...behind] = typed.split('\t')
  await pour(text, first)
  let field = first
  for (const text of behind) {
    // Enter has led elsewhere.
    if (document.activeElement !== field) return
    const all = reachable(field.closest('.tavrik-ui-dialog') ?? document.body)
    if (pressKey(field, 'Tab')) all[all.indexOf(field) + 1]?.focus()
    const next = document.activeElement
    if (!isTextField(next)) return
    if (next !== field && next instanceof HTMLInputElement) next.select()
    field = next
    await pour(text, field)
  }
}

/** Whoever has only a mouse ends none of them by a key. */
let renewing: AbortController | undefined
/**
 * While a page is busy, keys that were pressed before a field was there arrive in it. Scopes pass on only what began after
 * them, so Enter and Tab would be lost on all that listens there by now: each is pressed anew, until those are through.
 */
function renewLateKeys(hasText: boolean): void {
  const since = performance.now()
  renewing?.abort()
  const life = new AbortController()
  renewing = life
  let isBehindText = hasText
  const renew = (event: KeyboardEvent) => {
    if (!event.isTrusted) return
    if (event.timeStamp >= since) {
      life.abort()
      return
    }
    isBehindText ||= event.key.length === 1
    // Before a text they were pressed once more for what has opened the dialog, and answer nothing in it.
    if (!isBehindText || !event.target) return
    // Only a letter comes by AltGr, and anew it would be taken for a shortcut.
    if (event.getModifierState('AltGraph')) return
    event.stopImmediatePropagation()
    if (!event.target.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
  }
  addEventListener('keydown', renew, { capture: true, signal: life.signal })
}

export function holdTyping(listening = new AbortController(), leftField?: Element): TypedAhead {
  const held = heldBefore
  heldBefore = undefined
  if (held && !held.signal.aborted) return held.typing
  let typed = takeFollowingLines()
  const options = { capture: true, signal: listening.signal }
  const end = () => listening.abort()
  /** Also in the field from which the dialog is opened, as over a cell. */
  let hasText = typed !== ''
  addEventListener('input', () => (hasText = true), options)

  function hold(event: KeyboardEvent): void {
    const { target, key, ctrlKey, metaKey, altKey } = event
    // Many keyboards write "@" with a key that counts as Ctrl and Alt.
    const isShortcut = (ctrlKey || metaKey || altKey) && !event.getModifierState('AltGraph')
    if (isShortcut || (target instanceof Element && target !== leftField && isSomeKindOfInput(target))) return
    // Enter and Space after a text belong to the field as well; before one they press what has the focus.
    if (key === ' ' && typed === '') return
    const ending = typed === '' ? undefined : { Enter: '\n', Tab: event.shiftKey ? undefined : '\t' }[key]
    if (key.length > 1 && key !== 'Backspace' && !ending) return
    if (key === 'Backspace') typed = typed.replace(/[^\t]$/, '')
    else typed += ending ?? key
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  function pourInto(element: Element | null): boolean {
    if (!isTextField(element)) return false
    end()
    renewLateKeys(hasText || typed !== '')
    void pourIntoFields(typed, element)
    // The dialog that brought the field asks, too.
    typed = ''
    return true
  }

  addEventListener('keydown', hold, options)
  addEventListener('pointerdown', end, options)
  setTimeout(() => (typed ? setTimeout(end, maxWaitWithTextMs) : end()), maxWaitMs)
  return {
    end,
    giveBack() {
      if (listening.signal.aborted) return
      end()
      if (typed && leftField === document.activeElement && isTextField(leftField)) void pour(typed, leftField)
    },
    hasOpened(bringsField) {
      const isLeft = bringsField && document.activeElement === leftField
      if (!isLeft && pourInto(document.activeElement)) return
      if (!bringsField) end()
      // Once the field has the caret.
      else addEventListener('focusin', () => queueMicrotask(() => pourInto(document.activeElement)), options)
    },
  }
}
