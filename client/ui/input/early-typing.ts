/**
 * What somebody types or pastes between a press that opens something and the field that it brings. Whoever handles the
 * press says when that begins and which field it is for: that of the next dialog, the next one that takes the focus, or
 * the one of a record that is being made. The rest is done here, also for a field that has the focus and can't take its keys
 * yet, such as the search of a choice.
 *
 * An unseen field takes them, with compositions and corrections. The field that comes gets them in their order, as if they
 * were typed there: Enter and Tab, which lead on, stand among them as the characters that they write.
 *
 * Always true: while it has the focus, no key reaches the field that was left, a shortcut of ours or the screen behind.
 */
import { debounce } from 'es-toolkit'
import {
  beginsSecondPress,
  insertTextAtCaretPosition,
  isSomeKindOfInput,
  isTextField,
  pressKey,
  tavrikIsOnMobile,
} from '#client/core'
import { focusedElement, reachable, standIns } from '../dialog/focus'
import { takeTypedOver, whenComposed } from './autofocus'

/** In milliseconds. Whoever has typed nothing by then expects no field; what was typed waits for one that is slow to come. */
const [maxWaitMs, maxWaitWithTextMs] = [5000, 30_000]
/** In milliseconds. Whoever writes one sentence makes no longer pause within it. */
const maxPauseMs = 1000

/** What somebody types for one field that is still to come. */
export interface EarlyTyping {
  /** What was typed, with its lines. From then on keys go where the focus is. */
  take(): string
  /** The same, written where the focus is. */
  play(): void
  /** No field comes: what was typed belongs to the one that was left, or else to whoever typed it. */
  drop(): void
  /** Texts that a key has ended, for whoever carries these keys out. None while people are still typing the first. */
  ended: EndedText[]
}
/** A key that ends a text, with what was typed before it. */
export interface EndedText {
  typed: string
  key: string
  shiftKey: boolean
}
interface HoldOptions {
  typed?: string
  /** After an Enter this one still has the focus for a while. */
  left?: Element | undefined
  /** Only its own field takes it. */
  isForRecord?: boolean
  /** Enter, Tab and Escape end a text each, and are no part of it. */
  endsByKeys?: boolean
  /** What a dialog asks for may be a password. */
  mayBeSecret?: boolean
  /** None is to come: what was typed is offered at the next pause. */
  hasNoField?: boolean
  /** Arrows lead there as well. */
  isForMenu?: boolean
}

/** Of a text that no field came for, for whoever offers it to its author. */
export const typedInVain = 'tavrik-typed-in-vain'

// ---- What was pasted stands as one character among the keys, and is pasted again, with its formats and files.
const pasted = new Map<string, DataTransfer>()
const [firstMark, markCount] = [0xe000, 6400]
const marks = /([\uE000-\uF8FF])/
let pasteCount = 0
/** For a field of its own that stands in for an editor: what to write there instead of the pasted text. */
export function markOf(data: DataTransfer): string {
  const mark = String.fromCharCode(firstMark + (pasteCount++ % markCount))
  const copy = new DataTransfer()
  for (const type of data.types) if (type !== 'Files') copy.setData(type, data.getData(type))
  for (const file of data.files) copy.items.add(file)
  pasted.set(mark, copy)
  return mark
}
/** For cells of a table that came as a text: the next field gets them as if they were pasted now. */
export function asPasted(text: string): string {
  const data = new DataTransfer()
  data.setData('text/plain', text)
  return markOf(data)
}
/** With the plain text of what was pasted. */
export const plain = (typed: string): string =>
  typed
    .split(marks)
    .map(part => pasted.get(part)?.getData('text/plain') ?? part)
    .join('')

/** Whoever offers them comes after home. What was typed in vain by then waits here. */
export const typedUnheard: string[] = []
function offer(typed: string): void {
  // A single letter was meant as a shortcut.
  if (typed.trim().length <= 1) return
  const event = new CustomEvent(typedInVain, { detail: plain(typed), cancelable: true })
  if (dispatchEvent(event)) typedUnheard.push(event.detail)
}

/** Where the focus is. `write` puts in what is text alone. */
export function insert(typed: string, write: (words: string) => unknown = insertTextAtCaretPosition): void {
  for (const part of typed.split(marks)) {
    const clipboardData = pasted.get(part)
    const event = new Event('paste', { bubbles: true, cancelable: true })
    // Not every browser takes it from the constructor of a `ClipboardEvent`.
    Object.defineProperty(event, 'clipboardData', { value: clipboardData })
    if (part && (!clipboardData || document.activeElement?.dispatchEvent(event)))
      write(clipboardData?.getData('text/plain') ?? part)
  }
}

// ---- Playing them
/** Lines behind an Enter, while that is carried out: what it opens or creates at once gets them. */
let following = ''
function takeFollowing(): string {
  const lines = following
  following = ''
  return lines
}
export const takeFollowingLines = (): string => plain(takeFollowing())

/** Enter may end its text: that of a line for new entries, for instance. */
const isLine = (element: Element | null): element is HTMLInputElement | HTMLTextAreaElement =>
  element?.matches('input, textarea.tavrik-ui-dynamic-input') === true

/** As Tab does where nobody else has a meaning for it. */
function goToNextField(present: HTMLElement): void {
  const all = reachable(present.closest('.tavrik-ui-dialog') ?? document.body)
  const next = all[all.indexOf(present) + 1]
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

const keyNames: Readonly<Record<string, string>> = { '\n': 'Enter', '\t': 'Tab' }

/** Arrows write nothing, and are known only where the text is what was pressed, without corrections. */
function withArrows(typed: string, pressed: readonly PressedKey[]): readonly PressedKey[] {
  const letters = pressed.filter(({ key }) => key.length === 1).map(({ key }) => key)
  if (pressed.some(({ key }) => isArrow(key)) && letters.join('') === typed.replace(/[\n\t]/g, '')) return pressed
  return [...plain(typed)].map(letter => ({ key: keyNames[letter] ?? letter, shiftKey: false }))
}

/** As if it were typed: undo and the field's own listeners know of it. Enter and Tab lead on, and the rest goes with them. */
async function playIntoField(typed: string, field: HTMLElement, pressed: readonly PressedKey[] = []): Promise<void> {
  // The search of a choice says itself when it can answer a key, and who gets what was typed behind it.
  const keys = withArrows(typed, pressed)
  if (keys.some(({ key }) => key.length > 1) && field.matches('[role=combobox]')) {
    await typeKeys(keys)
    return
  }
  // In the field of a message Enter sends it.
  const [text = ''] = typed.split(isLine(field) || field.isContentEditable ? /[\n\t]/ : '\t', 1)
  if (text && field instanceof HTMLInputElement && takeTypedOver(field)) field.select()
  insert(text)
  if (text === typed) return
  // What the text finds is drawn before a key chooses among it.
  await undefined
  const behind = typed.slice(text.length + 1)
  await (typed[text.length] === '\t' ? playBehindTab(behind, field) : playBehindEnter(behind, field))
}
async function playBehindEnter(typed: string, field: HTMLElement): Promise<void> {
  following = typed
  const isFree = pressKey(field, 'Enter')
  const next = document.activeElement
  const staysOpen = next === field && !(field instanceof HTMLInputElement) && (isFree || field.isContentEditable)
  if (staysOpen && isFree) insert('\n')
  // Some dialogs lead to their next field by it.
  if (isTextField(next) && (staysOpen || (isLine(next) && !next.value))) {
    const rest = takeFollowing()
    if (rest) await playIntoField(rest, next)
    return
  }
  const mayBeSecret = field.closest('.tavrik-ui-dialog, form')?.querySelector('[type=password]')
  setTimeout(() => (mayBeSecret ? takeFollowing() : offer(takeFollowing())))
}
/** Where it leads to a button, what was typed behind it presses nothing. */
async function playBehindTab(typed: string, field: HTMLElement): Promise<void> {
  if (pressKey(field, 'Tab')) goToNextField(field)
  let behind = typed
  let next = focusedElement()
  // Another one right behind it leads over a switch.
  while (next && !isTextField(next) && behind.startsWith('\t')) {
    behind = behind.slice(1)
    goToNextField(next)
    next = focusedElement()
  }
  if (isTextField(next)) await playIntoField(behind, next)
}

/**
 * Letters and arrows lead to an item there. Enter presses it, unless a letter before it led nowhere. What the item opens
 * gets the text behind that.
 */
async function playIntoMenu(keys: readonly PressedKey[], typed: string): Promise<void> {
  let isLost = false
  let isBehindText = false
  let behind = typed
  for (const { key, shiftKey } of keys) {
    const item = document.activeElement
    if (!(item instanceof HTMLElement) || !item.closest('[role=menu]')) return
    const isFree = pressKey(item, key, shiftKey)
    // The first one is written only behind letters.
    if (key === 'Enter' && isBehindText) behind = behind.slice(behind.indexOf('\n') + 1)
    if (isFree && key === 'Enter' && !isLost) {
      following = behind
      item.click()
      const rest = takeFollowing()
      const staysOpen = rest === behind && document.activeElement?.closest('[role=menu]')
      if (!staysOpen) return offer(rest)
    }
    isBehindText ||= key.length === 1
    isLost ||= isFree
    await undefined
  }
}

/** Whoever has only a mouse ends none of them by a key. */
let renewing: AbortController | undefined
/**
 * While a page is busy, keys that were pressed before a field was there arrive in it. Scopes pass on only what began after
 * them, so Enter, Tab and Escape would be lost on all that listens there by now: each is pressed anew, until those are
 * through. Whoever opens a field for what `take` gave calls it as soon as that has the focus.
 */
export function renewLateKeys(hasText: boolean): void {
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

// ---- Holding them
const endingKeys = new Set(['Enter', 'Tab', 'Escape'])
const leadingKeys = new Set(['ArrowDown', 'ArrowUp', 'Home', 'End'])
/** Elsewhere than in a text they lead to the next option or cell. */
export const isArrow = (key: string): boolean => key.startsWith('Arrow')
export const isLetter = (event: KeyboardEvent): boolean =>
  event.key.length === 1 && (event.getModifierState('AltGraph') || !(event.ctrlKey || event.metaKey))
const isOfComposition = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229 || event.key === 'Dead'
/** Many keyboards write "@" with a key that counts as Ctrl and Alt. */
const isShortcut = (event: KeyboardEvent) =>
  (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph')
const isField = (target: EventTarget | null) =>
  target instanceof Element && (isSomeKindOfInput(target) || standIns.has(target))
function makeField(typed: string): HTMLTextAreaElement {
  const field = document.createElement('textarea')
  field.setAttribute('aria-hidden', 'true')
  field.tabIndex = -1
  field.value = typed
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
  return field
}

type Hold = ReturnType<typeof hold>
/** Its field is gone, and none is to come. */
let behindLastText: EarlyTyping | undefined
function hold(given: HoldOptions) {
  // Whoever opens something else by now types there.
  behindLastText?.drop()
  const { typed = '', left, isForRecord = false, endsByKeys = false, mayBeSecret = false, hasNoField = false } = given
  const life = new AbortController()
  const options = { capture: true, signal: life.signal }
  const before = focusedElement()
  const field = makeField(takeFollowing() + typed)
  standIns.set(field, before)
  const ended: EndedText[] = []
  /** The dialog may turn out to be a menu, where arrows lead as well. Once it has the focus, they are its own. */
  const pressed: PressedKey[] = []
  let isOnItsWay = mayBeSecret || given.isForMenu === true
  /** Also in the field from which the dialog is opened, as over a cell. */
  let hasText = field.value !== ''
  let hasEscaped = false
  let isRefused = false
  addEventListener('input', () => (hasText = true), options)

  /** The key that is pressed was heard here. One that began all this writes nothing. */
  let isMeant = false
  field.addEventListener('keypress', event => isMeant || event.preventDefault())

  const takeFocus = () =>
    whenComposed(() => {
      if (life.signal.aborted) return
      if (!field.isConnected) document.body.append(field)
      // What had it when all this began may be gone.
      if (document.activeElement !== field) standIns.set(field, focusedElement() ?? before)
      field.focus({ preventScroll: true })
    })
  /** Answers with what was typed, once. */
  function end(): string {
    const typed = field.value
    field.value = ''
    ended.length = 0
    life.abort()
    if (document.activeElement === field) standIns.get(field)?.focus({ preventScroll: true })
    field.remove()
    return typed
  }
  function release(): string {
    // Else the focus would go back to what opened the record, and not to its field.
    field.remove()
    return end()
  }
  function drop(): void {
    const lines = ended.splice(0).map(({ typed, key }) => typed + (key === 'Tab' ? '\t' : '\n'))
    const typed = lines.join('') + end()
    // Its lines were ended for the field that did not come: here Enter would choose by them, or send them.
    if (typed && left === document.activeElement && isTextField(left)) insert(typed.replace(/[\n\t]/g, ' '))
    else if (!mayBeSecret) offer(typed)
  }
  function playInto(element: Element | null): boolean {
    if (element !== before && element?.closest('[role=menu]')) {
      void playIntoMenu(pressed, end())
      return true
    }
    if (element === field || !isTextField(element)) return false
    const typed = end()
    renewLateKeys(hasText || typed !== '')
    void playIntoField(typed, element, pressed)
    return true
  }

  /** Answers whether the browser may go on with the key, in the unseen field. */
  function write(event: KeyboardEvent): boolean {
    const { key, shiftKey } = event
    const isBehindText = field.value !== ''
    if (endsByKeys && endingKeys.has(key)) {
      ended.push({ typed: plain(field.value), key, shiftKey })
      field.value = ''
      return false
    }
    if (key === 'Enter' || key === 'Tab') {
      const writes = isBehindText && !(key === 'Tab' && (shiftKey || isForRecord))
      if (writes) insertTextAtCaretPosition(key === 'Enter' ? '\n' : '\t')
      return false
    }
    // In the field behind a Tab there is nothing yet.
    if (key === 'Backspace') return !field.value.endsWith('\t')
    if (key.length > 1 || event.isTrusted) return key !== ' ' || isBehindText
    insertTextAtCaretPosition(key)
    return false
  }
  function hear(event: KeyboardEvent): void {
    const { target, key } = event
    isMeant = false
    const isOurs = target === field
    if (!isOurs && (isForRecord || (target !== left && isField(target)))) return
    const isComposed = isOfComposition(event)
    const isPaste = (event.ctrlKey || event.metaKey) && key.toLowerCase() === 'v'
    const isBehindText = field.value !== ''
    // Whoever wants to go elsewhere is not to be held where nothing comes. The record comes, and behind its words Escape ends them.
    const isLeaving = key === 'Escape' ? !(isForRecord && isBehindText) : key === 'Tab' && !isBehindText
    const leaves = !endsByKeys && !isComposed && isLeaving
    if (leaves && (isOurs || isBehindText || hasNoField)) {
      // What Enter has ended is carried out, as if there had been time for it. Whoever presses it once more wants none of it.
      const endedLines = key === 'Escape' && !hasEscaped ? field.value.slice(0, field.value.lastIndexOf('\n') + 1) : ''
      hasEscaped = endedLines !== ''
      if (hasEscaped) field.value = endedLines
      else {
        isRefused = key === 'Escape'
        end()
      }
      if (isBehindText) event.preventDefault()
      if (isBehindText) event.stopImmediatePropagation()
      return
    }
    // Whatever else has the focus by now is a part of what has come.
    const isEarly = isOurs || target === before || target === document.body
    const isLeading = isOnItsWay && isEarly && leadingKeys.has(key) && !isShortcut(event)
    if (isLeading) pressed.push(event)
    if (isLeading && !isOurs) {
      event.preventDefault()
      event.stopImmediatePropagation()
      return
    }
    if (!isOurs) {
      const isText = isComposed || key.length === 1 || key === 'Backspace'
      // Enter and Space after a text belong to the field as well; before one they press what has the focus, but for the
      // field that was just left by one. A button that has the focus again is not meant by whoever writes on.
      const isEnding = key === ' ' || key === 'Enter' || key === 'Tab'
      const isBehindField = target === left ? key !== 'Tab' : hasNoField && key === ' '
      const isForField = isEnding ? isBehindText || isBehindField || pressed.length > 0 : isText
      if (isShortcut(event) ? !isPaste : !isForField) return
      takeFocus()
    }
    if (!isLeading && (key !== 'Enter' || pressed.length)) pressed.push(event)
    isMeant = true
    event.stopImmediatePropagation()
    if (!isComposed && !isShortcut(event) && !write(event)) event.preventDefault()
  }
  addEventListener('keydown', hear, options)
  const paste = (event: ClipboardEvent) => {
    if (event.target !== field || !event.clipboardData) return
    event.preventDefault()
    event.stopImmediatePropagation()
    insertTextAtCaretPosition(markOf(event.clipboardData))
  }
  addEventListener('paste', paste, options)
  // Many people press everything twice.
  const leave = (event: MouseEvent) => beginsSecondPress(event) || drop()
  if (!isForRecord) addEventListener('mousedown', leave, options)
  if (hasNoField) {
    const dropSoon = debounce(drop, maxPauseMs)
    field.addEventListener('input', dropSoon)
    if (hasText) dropSoon()
  }
  setTimeout(() => (field.value || isForRecord ? setTimeout(drop, maxWaitWithTextMs) : end()), maxWaitMs)

  const arrive = () => {
    isOnItsWay = false
    playInto(document.activeElement)
  }

  return {
    take: () => plain(release()),
    play: () => insert(release()),
    drop,
    ended,
    hear,
    /** Before the first key, so that an input method can begin with it. */
    takeFocus,
    isAwaited: () => field.value !== '' || ended.length > 0 || field === document.activeElement,
    /** The dialog stands. Not every one brings a field, perhaps after it has loaded something. */
    hasOpened: (bringsField: boolean) =>
      whenComposed(() => {
        const present = document.activeElement
        if (!(bringsField && present === left) && playInto(present)) return
        // Once the field has the caret.
        if (bringsField) addEventListener('focusin', () => queueMicrotask(arrive), options)
        else if (!hasNoField) end()
      }),
    /** Escape has ended what was typed, so whoever pressed it wants no dialog any more. */
    isRefused: () => isRefused,
    isEnded: () => life.signal.aborted,
    end,
  }
}

// ---- For the next dialog, or the next field
let heldBefore: Hold | undefined

/**
 * For a press whose dialog can open only once more code is there. The next dialog that opens gets what was typed, also
 * in the field that was left by Enter. Call what it returns as soon as none can come any more.
 */
export const holdTypingForNextDialog = (left?: Element): (() => void) => holdForNext({ left })
/** Escape has ended it: whoever loads the code of the dialog does not open it any more. */
export const isNextDialogRefused = (): boolean => heldBefore?.isRefused() === true
/** The same for a menu. */
export const holdTypingForNextMenu = (): (() => void) => holdForNext({ isForMenu: true })
function holdForNext(options: HoldOptions): () => void {
  const held = hold(options)
  heldBefore = held
  return () => {
    if (heldBefore === held) held.drop()
  }
}
/** For a press that brings a field, or a dialog with one, whose code may have to come first. `typed` came before. */
export function holdTypingForNextField(typed = '', left?: Element): () => void {
  const letGo = holdForNext({ typed, left })
  heldBefore?.hasOpened(true)
  // Phones and tablets would open their keyboard.
  if (!tavrikIsOnMobile) heldBefore?.takeFocus()
  return letGo
}
/**
 * For a choice that is opened by the name of what to choose: the first letter that nobody else has a field for does it, and
 * stands in its search. Call the answer once letters mean something else again.
 */
export function openByTyping(open: () => void, isMeant = () => true): () => void {
  const life = new AbortController()
  const begin = (event: KeyboardEvent) => {
    const isText = event.key.length === 1 ? event.key !== ' ' && !isShortcut(event) : isOfComposition(event)
    if (!isText || isField(event.target) || closing?.aborted === false || !isMeant()) return
    holdTypingForNextDialog()
    heldBefore?.hear(event)
    open()
  }
  addEventListener('keydown', begin, { capture: true, signal: life.signal })
  return () => life.abort()
}
/**
 * For a field that goes for good with the Enter that ended its text, while what it has made is on its way. Whoever types on
 * looks at neither: their words are offered to them.
 */
export function offerTypingBehind(left: Element | null): void {
  heldBefore = hold({ left: left ?? undefined, hasNoField: true })
  behindLastText = heldBefore
}
/** For a dialog that is being opened. */
export function holdTyping(): Hold {
  const held = heldBefore
  heldBefore = undefined
  return held && !held.isEnded() ? held : hold({ mayBeSecret: true })
}

// ---- For a record that is being made
let forRecord: { uuid: string; held: Hold } | undefined

/**
 * Call it within the press that creates. The field of the record takes the focus, and what was typed since. Where one
 * record leads to the next by a key, `endsByKeys` parts their texts.
 */
export function holdTypingFor(uuid: string, typed = '', { endsByKeys = false } = {}): EarlyTyping {
  forRecord?.held.drop()
  const held = hold({ typed, isForRecord: true, endsByKeys })
  forRecord = { uuid, held }
  held.takeFocus()
  return held
}
/** While somebody who has just created it still waits for its field. */
export const typingFor = (uuid: string | undefined): EarlyTyping | undefined =>
  forRecord?.uuid === uuid && forRecord?.held.isAwaited() ? forRecord.held : undefined

// ---- For a field that has the focus already
export type PressedKey = Pick<KeyboardEvent, 'key' | 'shiftKey'>
/** A key, or what has to be done between two of them. */
export type TypingStep = PressedKey | (() => void)

/**
 * What is still to be typed. There is one queue only: a key may close a dialog, and what was typed into the cell below it
 * until then is typed again while later keys still wait here. Side by side, their letters would change places.
 */
let queue: TypingStep[] | undefined
export const isTypingKeys = (): boolean => queue !== undefined

/** As if they were typed now, each where the focus is by then. Whoever holds keys there gets them as well. */
export async function typeKeys(steps: readonly TypingStep[]): Promise<void> {
  if (queue) {
    // They have been played once already, or were typed before those that wait.
    queue.unshift(...steps)
    return
  }
  queue = [...steps]
  /** A choice may be over with its first name, and the focus back on a button. */
  let inVain = ''
  while (queue.length) {
    // What a text finds is drawn before a key chooses among it, and a new field has its caret.
    await undefined
    const step = queue.shift()
    if (typeof step === 'function') step()
    else if (step) inVain += typeKey(step)
  }
  queue = undefined
  offer(inVain)
}
/** Answers with the letter that nobody has taken. */
function typeKey({ key, shiftKey }: PressedKey): string {
  const target = document.activeElement ?? document.body
  const isFree = pressKey(target, key, shiftKey)
  const field = document.activeElement
  // In a text of several lines, unless the key has led elsewhere.
  const breaksLine = key === 'Enter' && field === target && isTextField(field) && !(field instanceof HTMLInputElement)
  const letter = breaksLine ? '\n' : [...key].length === 1 ? key : ''
  if (!isFree) return ''
  if (!isTextField(field)) return letter
  if (key === 'Backspace') document.execCommand('delete')
  else if (key === 'Tab' && !shiftKey && field === target) goToNextField(field)
  else if (letter) insert(letter)
  return ''
}

/** While a search is about to close: its keys are for what comes then, and open nothing on the way. */
let closing: AbortSignal | undefined

/**
 * For a search that can't answer the key `first` yet, or without one for a search that is about to close: it would swallow
 * what is typed meanwhile. Call the answer to take the keys.
 */
export function holdKeysOf(field: Element, first?: KeyboardEvent): () => readonly TypingStep[] {
  // A search that closes may give the focus away at any moment: what is still to be typed waits here with the others.
  const before = first ? [] : (queue?.splice(0) ?? [])
  const keys: PressedKey[] = first ? [first] : []
  const life = new AbortController()
  if (!first) closing = life.signal
  const hold = (event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, altKey, shiftKey } = event
    // Once the search has left, what was held for another dialog is played into the field of that one.
    const isMeant = target === field || (!first && event.isTrusted)
    if (event.isComposing || !isMeant) return
    const isLeading = endingKeys.has(key) || isArrow(key)
    const isWaiting = isLeading && !(ctrlKey || metaKey || altKey || (shiftKey && key === 'Tab'))
    if (!isWaiting && key !== 'Backspace' && !isLetter(event)) return
    // One empties the search, the next one closes what is around. Whoever presses it once more waits for nothing.
    if (key === 'Escape' && (!keys.length || keys.filter(held => held.key === key).length > 1)) return
    keys.push({ key, shiftKey })
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('keydown', hold, { capture: true, signal: life.signal })
  return () => {
    life.abort()
    return [...before, ...keys]
  }
}
