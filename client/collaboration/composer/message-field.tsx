/** The text of the next message: grows with it, keeps it until it is sent, and offers people behind an "@". */
import {
  ClipboardService,
  component,
  directive,
  getCaretPositionInContentEditableElement,
  getPlainTextValueOfContentEditableElement,
  insertTextAtCaretPosition,
  peek,
  placeCaretAtEndOfContentEditableElement,
  setCaretPositionInContentEditableElement,
  tavrikIsOnMobile,
  uniqueName,
} from '#client/core'
import { keyOfUnsentMessage } from '#client/shell'
import { type Autofocus, autofocused, leaveField, mentions } from '#client/ui'
import type { ComposerState } from './composer-state'
import { findRemarks } from './who-sees'

export interface MessageFieldHandle {
  focus(): void
  /** Where the caret stood last. */
  insert(text: string): void
}

interface MessageFieldProps {
  state: ComposerState
  placeholder: string
  autofocus?: Autofocus
  onSend: () => void
  onTyping: () => void
  onPaste: (event: ClipboardEvent) => void
  /** Hears of Escape; answers whether there was something to turn away from. Else the field is left. */
  onEscape: () => boolean
  onReady: (handle: MessageFieldHandle) => void
}

export const keyOfDraft = (state: ComposerState, userId: number | undefined) =>
  keyOfUnsentMessage(userId, state.getUniqueKey(''))

export const MessageField = component<MessageFieldProps>('tavrikMessageField', (props, scope) => {
  const state = peek(props.state$)
  const { message$, list$, workspace$ } = state
  const events = scope.service('TavrikGlobalEventService')
  const drafts = scope.service('SessionStorageService')
  const name = uniqueName('tavrik-message-field')
  const getKey = () => keyOfDraft(state, scope.service('AuthenticationService').getCurrentUserId())
  const draft = drafts.getItem(getKey())
  if (draft && !peek(message$)) message$.setValue(draft)
  scope.own(message$.onChange(text => (text ? drafts.setItem(getKey(), text) : drafts.removeItem(getKey()))))
  // An entry that somebody moves meanwhile has its draft in its new place.
  let keyBefore = getKey()
  scope.own(
    state.listEntry$.onChange(() => {
      if (getKey() === keyBefore) return
      drafts.removeItem(keyBefore)
      keyBefore = getKey()
      if (peek(message$)) drafts.setItem(keyBefore, peek(message$))
    }),
  )

  const read = (element: HTMLElement) => getPlainTextValueOfContentEditableElement({ element }).replace(/\u00a0/g, ' ')

  const edits = (element: HTMLElement) => {
    // A field of the browser would offer no menu at the caret.
    Object.assign(element, { contentEditable: 'plaintext-only', role: 'textbox', ariaMultiLine: 'true' })
    const life = scope.child('message field')
    life.own(props.placeholder$.stream(label => element.setAttribute('aria-label', label)))
    let caret: number | undefined
    let letGo = () => {}
    let isCaretPlaced = false
    // A list of suggestions and an input method come first. What opens around the field while somebody types does not:
    // Enter would be a new line instead of sending.
    const isFree = (event: KeyboardEvent) => !event.defaultPrevented && !event.isComposing && event.keyCode !== 229

    // Written only when it says something else: the caret stays where it is.
    life.own(
      message$.stream(text => {
        if (read(element) !== text) element.textContent = text
        element.toggleAttribute('data-empty', !text)
      }),
    )
    life.listen(element, 'input', () => {
      const text = read(element)
      // Browsers leave a line break behind when the last character goes.
      message$.setValue(text === '\n' ? '' : text)
      props.onTyping()
    })
    life.listen<KeyboardEvent>(element, 'keydown', event => {
      if (!isFree(event)) return
      // The keyboard on a screen has no other key for a new line. Ctrl and Cmd are on one that is plugged in.
      const isSending = !tavrikIsOnMobile || event.ctrlKey || event.metaKey
      if (event.key === 'Enter' && !event.shiftKey && isSending) {
        event.preventDefault()
        props.onSend()
      }
      if (event.key === 'Escape') {
        event.preventDefault()
        event.stopPropagation()
        // What is open around the field hears the next one.
        if (!props.onEscape()) leaveField(element)
      }
    })
    life.listen<ClipboardEvent>(element, 'paste', event => {
      props.onPaste(event)
      const { clipboardData } = event
      const words = clipboardData && ClipboardService.readText({ clipboardData })
      if (!words || words === clipboardData.getData('text/plain') || event.defaultPrevented) return
      event.preventDefault()
      insertTextAtCaretPosition(words)
    })
    life.listen(element, 'pointerdown', () => {
      isCaretPlaced = true
    })
    life.listen(element, 'focusin', () => {
      // Browsers begin before a draft that is back: what somebody goes on with would stand in front of it.
      if (!isCaretPlaced && peek(message$)) placeCaretAtEndOfContentEditableElement(element)
      isCaretPlaced = true
      letGo = life.own(events.requestExclusiveKeyListenerAccess(name, () => true))
    })
    life.listen(element, 'focusout', () => {
      caret = getCaretPositionInContentEditableElement(element)
      letGo()
    })
    props.onReady({
      focus: () => placeCaretAtEndOfContentEditableElement(element),
      insert(text) {
        element.focus()
        if (caret === undefined) placeCaretAtEndOfContentEditableElement(element)
        else setCaretPositionInContentEditableElement(element, caret)
        insertTextAtCaretPosition(text)
        caret = getCaretPositionInContentEditableElement(element)
      },
    })
    return () => life.end()
  }
  const appears = directive<HTMLElement>(
    edits,
    mentions(scope, {
      list: peek(list$) ?? undefined,
      workspace: peek(workspace$) ?? undefined,
      findRemarks: people => findRemarks(scope, state, people),
    }),
    autofocused(scope, peek(props.autofocus$)) as (element: HTMLElement) => (() => void) | undefined,
  )
  return () => (
    <div
      class="tavrik-ui-activities-comment-input tavrik-composer__field"
      ref={appears}
      data-placeholder={props.placeholder$.getValue()}
      dir="auto"
    />
  )
})
