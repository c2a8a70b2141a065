/**
 * `TavrikUiAutocomplete`: suggestions beside the caret while somebody writes, such as names behind an @.
 * What to suggest, and what choosing does to the text, is the caller's business.
 */
import {
  getCaretPositionInElement,
  getCaretPositionOnScreen,
  getPlainTextValueOfContentEditableElement,
  mount,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  setTextSelection,
  tavrikIsOnMobilePhone,
  uniqueName,
} from '#client/core'
import { type MenuPosition, type Suggestion, SuggestionMenu } from './suggestion-menu'

export interface AutocompleteOptions {
  /** Editable, with plain text or rich. */
  element: HTMLElement
  /** Asked whenever the text or the caret changes. */
  getSuggestions: (state: { text: string; caretPosition: number }) => readonly Suggestion[]
  limit?: number
  /** On phones the menu stands above this element, such as the tools over the keyboard. */
  getMobileOffsetBottomAnchor?: () => Element | null
  onToggle?: (isOpen: boolean) => void
  /** Of the area that holds the text, so that the menu moves along. */
  scrollTop$?: Observable<number>
  /** For a field, which does not say where its characters are on the screen. */
  measureCharacterAt?: (index: number) => { left: number; top: number } | undefined
}

export interface Autocomplete {
  readonly isOpen$: Observable<boolean>
  /** Asks anew, for what came to be known only after the last key. */
  refresh(): void
  /** Its scope ends it too. */
  destroy(): void
}

export function makeAutocomplete(scope: Scope, options: AutocompleteOptions): Autocomplete {
  const { element, getSuggestions, limit, onToggle, scrollTop$ } = options
  const life = scope.child('autocomplete')
  const id = uniqueName('tavrik-ui-autocomplete')
  const suggestions$ = ObservableValue<readonly Suggestion[]>([])
  // On phones a finger chooses, and Enter is the text's: no row may look as if it were next.
  const first = tavrikIsOnMobilePhone ? -1 : 0
  const selected$ = ObservableValue(first)
  const place$ = ObservableValue<MenuPosition>({})
  const isOpen$ = ObservableValue(false)
  let caretPosition = -1
  let isComposing = false
  let menu: Scope | undefined

  function follow(): void {
    caretPosition = getCaretPositionInElement(element)
    const text =
      element instanceof HTMLTextAreaElement ? element.value : getPlainTextValueOfContentEditableElement({ element })
    const anchor = peek(suggestions$)[0]?.characterIndexForPositioning
    const found = getSuggestions({ text, caretPosition }).slice(0, limit || 10)
    suggestions$.setValue(found)
    selected$.setValue(first)
    if (!found.length) close()
    else if (!menu) open()
    else if (found[0]?.characterIndexForPositioning !== anchor) findPlace()
  }

  function open(): void {
    menu = life.child('menu')
    menu.own(menu.service('TavrikGlobalEventService').requestExclusiveKeyListenerAccess('tavrik-ui-autocomplete'))
    const host = document.createElement('div')
    document.body.append(host)
    menu.own(() => host.remove())
    findPlace()
    mount(
      menu,
      host,
      <SuggestionMenu id={id} suggestions$={suggestions$} selected$={selected$} place$={place$} onChoose={choose} />,
    )
    nameSelectedOption(menu)
    // What a program takes away, such as a message that was sent, tells no event.
    const emptied = new MutationObserver(() => !element.textContent && follow())
    emptied.observe(element, { childList: true, characterData: true, subtree: true })
    menu.own(() => emptied.disconnect())
    // Before the text hears them, which would take Enter for a new line.
    menu.listen(window, 'keydown', press, { capture: true })
    if (scrollTop$ && !tavrikIsOnMobilePhone) {
      const start = peek(scrollTop$)
      menu.own(
        scrollTop$.onChange(now => place$.setValue({ ...peek(place$), transform: `translateY(${start - now}px)` })),
      )
    }
    tell(true)
  }

  function close(): void {
    if (!menu) return
    menu.end()
    menu = undefined
    tell(false)
  }

  function tell(isOpen: boolean): void {
    isOpen$.setValue(isOpen)
    onToggle?.(isOpen)
  }

  /** For people who can't see the menu. */
  function nameSelectedOption(whileOpen: Scope): void {
    element.setAttribute('aria-controls', id)
    if (!tavrikIsOnMobilePhone)
      whileOpen.own(selected$.stream(index => element.setAttribute('aria-activedescendant', `${id}-${index}`)))
    whileOpen.own(() => {
      for (const name of ['aria-controls', 'aria-activedescendant']) element.removeAttribute(name)
    })
  }

  async function choose(suggestion: Suggestion | undefined): Promise<void> {
    close()
    try {
      await suggestion?.onSelect()
    } finally {
      if (!life.isEnded) follow()
    }
  }

  function press(event: KeyboardEvent): void {
    if (event.isComposing) return
    const { length } = peek(suggestions$)
    const move = (by: 1 | -1) => selected$.setValue((peek(selected$) + by + length) % length)
    if (event.key === 'Escape') close()
    else if (tavrikIsOnMobilePhone) return
    else if (event.key === 'ArrowDown') move(1)
    else if (event.key === 'ArrowUp') move(-1)
    else if (event.key === 'Enter' || event.key === 'Tab') void choose(peek(suggestions$)[peek(selected$)])
    else return
    event.preventDefault()
  }

  function findPlace(): void {
    const { height, width } = peek(scope.service('DimensionsService').app$)
    const caret = measureCaretAt(peek(suggestions$)[0]?.characterIndexForPositioning)
    if (tavrikIsOnMobilePhone) {
      const tools = options.getMobileOffsetBottomAnchor?.()?.getBoundingClientRect().top
      place$.setValue(overKeyboard(caret?.top ?? element.getBoundingClientRect().top, height, tools))
    } else if (caret) place$.setValue(besideCaret(caret, { width, height }))
  }

  function measureCaretAt(index = caretPosition) {
    if (options.measureCharacterAt) return options.measureCharacterAt(index)
    // A moved caret would end the composition.
    if (index === caretPosition || isComposing) return getCaretPositionOnScreen()
    const placeCaret = (at: number) => setTextSelection({ element, fromIndex: at, toIndex: at, asRead: true })
    placeCaret(index)
    const place = getCaretPositionOnScreen()
    placeCaret(caretPosition)
    return place
  }

  life.listen<InputEvent>(element, 'input', event => {
    isComposing = event.isComposing
    follow()
  })
  life.listen(document, 'selectionchange', () => {
    const isHere = document.activeElement === element || element.contains(getSelection()?.anchorNode ?? null)
    if (isHere && getCaretPositionInElement(element) !== caretPosition) follow()
  })
  life.listen(element, 'blur', close)
  life.own(close)
  return {
    isOpen$: isOpen$.readOnly(),
    refresh() {
      if (!life.isEnded && !isComposing && element.contains(document.activeElement)) follow()
    },
    destroy: () => life.end(),
  }
}

/** In pixels */
const menuWidth = 300
const spare = 15
const minHeightPx = 150
const lineHeight = 24
/** The frame of a field stands about so far above its first line. */
const aboveLine = 18

/**
 * On a phone: right above its tools, as long as that leaves the line in sight that is being written. Else above the line, or
 * below one that is near the upper edge.
 */
export function overKeyboard(caretTop: number, height: number, toolsTop?: number): MenuPosition {
  if (toolsTop !== undefined && caretTop + lineHeight + minHeightPx < toolsTop)
    return { bottom: `${height - toolsTop}px` }
  return caretTop < minHeightPx
    ? { top: `${caretTop + lineHeight}px` }
    : { bottom: `${height - caretTop + aboveLine}px`, maxHeight: `min(260px, ${caretTop - aboveLine - 5}px)` }
}

/** Below the caret, or above where too little room is left; never beyond the end of the line. */
export function besideCaret(
  { left, top }: { left: number; top: number },
  app: { width: number; height: number },
): MenuPosition {
  const overhang = Math.max(0, left + menuWidth + spare - app.width)
  const isBelow = top + minHeightPx < app.height
  return {
    left: `${left - overhang}px`,
    ...(isBelow ? { top: `${top + 20}px` } : { bottom: `${app.height - top + 5}px` }),
  }
}
