/**
 * `tavrikInlineEdit`: text that is edited where it stands. An editor with the same look takes the element's place until
 * Enter, Escape or leaving it ends the edit; what was typed then belongs to `onEditEnd`.
 *
 *     const edits = directive(inlineEdit(scope, { onEditEnd: ({ newValue, oldValue }) => newValue !== oldValue &&
 * rename(newValue) }))
 *     <h2 ref={edits}>{list.name}</h2>
 *
 * The element itself may be drawn again meanwhile. Always true: whatever ends an edit, the element's own end included,
 * the text reaches `onEditEnd`; and while saving it fails, the editor stays.
 */
import './inline-edit.css'
import {
  ClipboardService,
  EventKeyCodes,
  getCaretPositionInElement,
  getCaretPositionInRawTextForElement,
  getPlainTextValueOfContentEditableElement,
  insertTextAtCaretPosition,
  mount,
  placeCaretAtEndOfContentEditableElement,
  type Scope,
  type Services,
  type Stop,
  selectTextOfContentEditableElement,
  setCaretPositionInContentEditableElement,
  tavrikIsOnMobile,
  text,
  uniqueName,
} from '#client/core'
import { Button } from '../button/button'
import { isConfirmed } from '../confirm/confirm-service'
import { focusedElement, returnFocus } from '../dialog/focus'

/** For whoever lays out what an edit stands in, or marks where it begins. */
export const TavrikInlineEditInterface = {
  classes: {
    inProgress: 'tavrik-inline-edit-in-progress',
    input: 'tavrik-inline-edit-input',
    multiline: 'tavrik-inline-edit-multiline',
  },
  attributes: {
    /** Bears the first of the classes: the element itself or one around it. */
    container: 'tavrik-inline-edit-container',
    /** A click on it starts the edit of its container. */
    trigger: 'tavrik-inline-edit-trigger',
  },
  /** The element shows words that stand for an empty text. */
  placeholder: 'tavrik-display-string--default',
} as const
const { classes, attributes, placeholder } = TavrikInlineEditInterface

export interface InlineEditEnd {
  newValue: string
  oldValue: string
  /** In the new value. */
  caretPosition?: number
  /** Of the key that ended the edit. */
  keyCode?: number
}

export interface InlineEditOptions {
  /** The events of the element that start an edit, as "click dblclick"; "none" leaves it to code and triggers. */
  on?: string
  multiline?: boolean
  selectTextInitially?: boolean
  ignoreClicksOnLinks?: boolean
  /** Before Escape drops what was typed. */
  confirmResetOnEscape?: boolean
  /** Which keys are not for the page around it. */
  acceptKeyEvent?: (event: Event) => boolean
  submitOnEnter?: (event: KeyboardEvent) => boolean
  valueIsPlaceholder?: () => boolean
  /** False refuses the edit. An object has the text to edit, where the element shows it in another form. */
  onEditStart?: () => boolean | undefined | { value: string }
  onEdit?: (value: string) => void
  /** The editor stays until its promise is done. */
  onEditEnd?: (end: InlineEditEnd) => unknown
  /** In place of inserting the text. */
  customPaste?: (event: ClipboardEvent) => void
  /** What helps in writing, such as people behind an "@": it comes and goes with the editor. */
  assist?: (editor: HTMLElement) => Stop
}

interface InlineEditStart {
  selectText?: boolean
  caretPosition?: number
}

export interface InlineEdit {
  start(how?: InlineEditStart): void
  end(how?: { value?: string; keyCode?: number }): void
  /** Ends it with the text as it was. */
  abort(): void
  getValue(how?: { trim?: boolean }): string | undefined
  setValue(text: string): HTMLElement | undefined
  getInputElement(): HTMLElement | undefined
  hasKeyListenerAccess(event: Event): boolean
  /** While a dialog is open that belongs to the edit. */
  setKeepOpen(isKeptOpen: boolean): void
  focus(): void
}

const edits = new WeakMap<Element, InlineEdit>()
/** For code that starts or ends the edit of an element that it did not make. */
export const inlineEditOf = (element: Element | null | undefined): InlineEdit | undefined =>
  element ? edits.get(element) : undefined

export const inlineEdit =
  (scope: Scope, options: InlineEditOptions) =>
  (element: HTMLElement): Stop => {
    const edit = new Edit(scope, element, options)
    element.setAttribute('tavrik-inline-edit', '')
    edits.set(element, edit)
    return () => {
      edits.delete(element)
      edit.destroy()
    }
  }

/** From a successful start until the text is saved. */
interface Session {
  editor: HTMLElement
  oldValue: string
  scope: Scope
  focusedBefore: HTMLElement | null
  /** The focus is on its way to where somebody has pressed: taken now, it would never arrive. */
  isLeft: boolean
  /** On the keyboard, and on a word before the page goes. */
  claims: Scope
  retry?: Scope
}

class Edit implements InlineEdit {
  readonly #name = uniqueName('tavrik-inline-edit')
  readonly #scope: Scope
  readonly #events: Services['TavrikGlobalEventService']
  readonly #element: HTMLElement
  readonly #container: HTMLElement
  readonly #options: InlineEditOptions
  #session: Session | undefined
  #isKeptOpen = false
  #isEnding = false

  constructor(scope: Scope, element: HTMLElement, options: InlineEditOptions) {
    this.#scope = scope.child('inline edit')
    this.#events = scope.service('TavrikGlobalEventService')
    this.#element = element
    this.#container = element.closest<HTMLElement>(`[${attributes.container}]`) ?? element
    this.#options = options
    const { on = 'click' } = options
    for (const type of on === 'none' ? [] : on.split(' '))
      this.#scope.listen(element, type, event => this.#startByEvent(event))
    this.#scope.listen<MouseEvent>(this.#container, 'click', event => this.#startByTrigger(event))
    if (on === 'none') return
    // Where its owner has not said otherwise, as in a list whose arrows lead from row to row.
    if (!element.hasAttribute('tabindex')) element.tabIndex = 0
    this.#scope.listen<KeyboardEvent>(element, 'keydown', event => this.#startByKey(event))
  }

  #startByKey(event: KeyboardEvent): void {
    if (event.target !== this.#element || !['Enter', 'F2'].includes(event.key)) return
    event.preventDefault()
    this.start()
  }

  #startByEvent(event: Event): void {
    if (this.#isEndOfDrag(event) || (this.#options.ignoreClicksOnLinks && (event.target as Element).closest('a')))
      return
    const isCaretInside = !tavrikIsOnMobile && this.#element.contains(getSelection()?.anchorNode ?? null)
    this.start({ caretPosition: isCaretInside ? getCaretPositionInElement(this.#element) : undefined })
  }

  /** An edit inside of this one has triggers of its own. */
  #startByTrigger(event: MouseEvent): void {
    const trigger = (event.target as Element).closest(`[${attributes.trigger}]`)
    if (trigger?.closest(`[${attributes.container}]`) === this.#container && !this.#isEndOfDrag(event)) this.start()
  }

  /** A click made by a key has no way to go. */
  #isEndOfDrag = (event: Event) =>
    event instanceof MouseEvent && event.detail > 0 && this.#events.didCursorMoveDuringLastClick()

  start({ selectText = this.#options.selectTextInitially, caretPosition }: InlineEditStart = {}): void {
    if (this.#session) return
    const answer = this.#options.onEditStart?.()
    const oldValue = typeof answer === 'object' ? answer.value : this.#readShownText()
    if (answer === false) {
      this.#options.onEditEnd?.({ newValue: oldValue, oldValue })
      return
    }
    const editor = this.#open(oldValue)
    placeCaretAtEndOfContentEditableElement(editor)
    if (selectText) selectTextOfContentEditableElement(editor)
    else if (caretPosition !== undefined && caretPosition < oldValue.length)
      setCaretPositionInContentEditableElement(editor, caretPosition)
  }

  #readShownText(): string {
    const isPlaceholder = this.#options.valueIsPlaceholder?.() ?? this.#element.classList.contains(placeholder)
    return isPlaceholder ? '' : getPlainTextValueOfContentEditableElement({ element: this.#element, trim: true })
  }

  #open(oldValue: string): HTMLElement {
    const editor = makeEditor(this.#element, oldValue, this.#options.multiline)
    const scope = this.#scope.child('editor')
    const session = { editor, oldValue, scope, focusedBefore: focusedElement(), isLeft: false }
    this.#session = { ...session, claims: this.#claim(scope) }
    this.#element.after(editor)
    this.#element.hidden = true
    this.#container.classList.add(classes.inProgress)
    scope.listen<KeyboardEvent>(editor, 'keydown', event => this.#press(event))
    scope.listen<ClipboardEvent>(editor, 'paste', event => this.#paste(event))
    scope.listen(editor, 'input', () => this.#options.onEdit?.(this.getValue() ?? ''))
    if (this.#options.assist) scope.own(this.#options.assist(editor))
    // People who go to another window come back to the same caret.
    scope.listen<FocusEvent>(editor, 'blur', ({ relatedTarget }) => {
      if (this.#session) this.#session.isLeft = Boolean(relatedTarget)
      if (tavrikIsOnMobile || document.activeElement !== editor) void this.end()
    })
    scope.listen(editor, 'focus', () => {
      if (this.#session) this.#session.isLeft = false
    })
    return editor
  }

  #claim(scope: Scope): Scope {
    const claims = scope.child('claims')
    const takeKeys = () =>
      claims.own(this.#events.requestExclusiveKeyListenerAccess(this.#name, this.#options.acceptKeyEvent))
    // After a failed save somebody may be typing elsewhere by now.
    if (!this.#session || this.#session.editor === document.activeElement) takeKeys()
    else claims.listen(this.#session.editor, 'focus', takeKeys, { once: true })
    claims.own(this.#events.confirmUnsavedChangesBeforeUnload(() => this.#isChanged()))
    return claims
  }

  #isChanged = () => this.getValue() !== this.#session?.oldValue.trim()

  async end({ value, keyCode }: { value?: string; keyCode?: number } = {}): Promise<void> {
    const session = this.#session
    if (!session || this.#isEnding || this.#isKeptOpen) return
    const { editor, oldValue, claims, retry } = session
    // White space around a text that nobody touched is no change.
    const newValue = value ?? (this.#isChanged() ? (this.getValue() ?? '') : oldValue)
    const caretPosition = getCaretPositionInRawTextForElement({ element: editor, rawText: newValue })
    this.#isEnding = true
    claims.end()
    retry?.end()
    // What is typed from now on would not be saved.
    editor.contentEditable = 'false'
    editor.ariaInvalid = null
    try {
      await this.#options.onEditEnd?.({ newValue, oldValue, caretPosition, keyCode })
      this.#close()
    } catch {
      // Whoever saves says why it failed. What was typed stays, unless its element went meanwhile.
      if (this.#session) this.#offerRetry(session)
    }
    this.#isEnding = false
  }

  #offerRetry(session: Session): void {
    makeEditable(session.editor)
    session.editor.ariaInvalid = 'true'
    const place = document.createElement('span')
    session.editor.after(place)
    session.claims = this.#claim(session.scope)
    session.retry = session.scope.child('retry')
    session.retry.own(() => place.remove())
    mount(
      session.retry,
      place,
      <Button size="s" onPress={() => this.end()}>
        {text('BUTTONS.TRY_AGAIN')}
      </Button>,
    )
  }

  #close(): void {
    if (!this.#session) return
    const { editor, focusedBefore, isLeft, scope } = this.#session
    this.#session = undefined
    this.#isKeptOpen = false
    // Only what is shown again can take the focus.
    this.#element.hidden = false
    if (!isLeft) returnFocus(editor, focusedBefore)
    scope.end()
    editor.remove()
    this.#container.classList.remove(classes.inProgress)
  }

  /** What kept the edit open goes with it; the text does not. */
  destroy(): void {
    this.#isKeptOpen = false
    void this.end()
    this.#close()
    this.#scope.end()
  }

  #press(event: KeyboardEvent): void {
    if (!this.hasKeyListenerAccess(event)) return
    const { multiline, submitOnEnter = ({ shiftKey }) => tavrikIsOnMobile || !multiline || !shiftKey } = this.#options
    if (this.#events.isEscapeKey(event)) void this.#leave()
    if (!this.#events.isEnterKey(event) || !submitOnEnter(event)) return
    event.preventDefault()
    void this.end({ keyCode: event.keyCode })
  }

  async #leave(): Promise<void> {
    let isSaved = false
    if (this.#isChanged() && this.#options.confirmResetOnEscape) {
      const wasKeptOpen = this.#isKeptOpen
      this.#isKeptOpen = true
      isSaved = await isConfirmed(this.#scope.service('TavrikConfirmService').confirmUnsavedChanges())
      this.#isKeptOpen = wasKeptOpen
    }
    if (this.#session && !isSaved) this.setValue(this.#session.oldValue)
    await this.end({ keyCode: EventKeyCodes.ESC })
  }

  #paste(event: ClipboardEvent): void {
    const { multiline, customPaste } = this.#options
    const { clipboardData: pasted } = event
    // Files are for whoever takes files. Office programs send a picture of the text along.
    const isFile = pasted?.files.length && !pasted.types.includes('text/html')
    const words = pasted && ClipboardService.readText({ clipboardData: pasted })
    if (!words || isFile || !this.hasKeyListenerAccess(event)) return
    if (!customPaste) {
      event.preventDefault()
      insertTextAtCaretPosition(multiline ? words : words.replace(/^\s*\n|\n\s*$/g, '').replace(/\s*\n\s*/g, ' '))
    }
    customPaste?.(event)
  }

  abort(): void {
    void this.end({ value: this.#session?.oldValue })
  }

  getValue({ trim = true } = {}): string | undefined {
    return this.#session && getPlainTextValueOfContentEditableElement({ element: this.#session.editor, trim })
  }

  setValue(value: string): HTMLElement | undefined {
    if (this.#session) this.#session.editor.textContent = value
    return this.getInputElement()
  }

  getInputElement(): HTMLElement | undefined {
    return this.#session?.editor
  }

  hasKeyListenerAccess(event: Event): boolean {
    return this.#events.hasKeyListenerAccess(this.#name, event)
  }

  setKeepOpen(isKeptOpen: boolean): void {
    this.#isKeptOpen = isKeptOpen
  }

  focus(): void {
    if (this.#session) placeCaretAtEndOfContentEditableElement(this.#session.editor)
  }
}

/** Looks as the element does. */
function makeEditor(element: HTMLElement, value: string, isMultiline = false): HTMLElement {
  const editor = element.cloneNode() as HTMLElement
  for (const name of ['id', 'href', 'tabindex', 'tavrik-inline-edit']) editor.removeAttribute(name)
  editor.classList.remove(placeholder)
  editor.classList.add(classes.input)
  editor.classList.toggle(classes.multiline, isMultiline)
  editor.role = 'textbox'
  editor.ariaLabel ??= element.textContent
  editor.ariaMultiLine = String(isMultiline)
  editor.textContent = value
  makeEditable(editor)
  return editor
}

function makeEditable(editor: HTMLElement): void {
  try {
    editor.contentEditable = 'plaintext-only'
  } catch {
    // Older browsers refuse the word.
    editor.contentEditable = 'true'
  }
}
