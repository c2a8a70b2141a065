/** What a person meant by a click or a key. */

/** The numbers that key events carry in `keyCode`. */
export const EventKeyCodes = {
  ESC: 27,
  Enter: 13,
  Tabulator: 9,
  Space: 32,
  Backspace: 8,
  Delete: 46,
  LeftArrow: 37,
  UpArrow: 38,
  RightArrow: 39,
  DownArrow: 40,
  // On a US keyboard these carry the equals sign, the hyphen, the digit 9 and the opening bracket.
  Plus: 187,
  Minus: 189,
  LeftParenthesis: 57,
  LeftSquareBracket: 219,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  F1: 112,
  F2: 113,
  F3: 114,
  F4: 115,
  F5: 116,
  F6: 117,
  F7: 118,
  F8: 119,
  F9: 120,
  F10: 121,
  F11: 122,
  F12: 123,
  A: 65,
  B: 66,
  C: 67,
  F: 70,
  I: 73,
  K: 75,
  M: 77,
  O: 79,
  P: 80,
  S: 83,
  U: 85,
  X: 88,
  Y: 89,
  Z: 90,
} as const

/** By its number, since Enter and Escape that only end a composition come with another one. */
export const isEnterKey = (event: KeyboardEvent): boolean => event.keyCode === EventKeyCodes.Enter
export const isEscapeKey = (event: KeyboardEvent): boolean => event.keyCode === EventKeyCodes.ESC

const buttons = { middle: 1, right: 2 }

export const isRightClick = (event: MouseEvent): boolean => event.button === buttons.right

/** A click, or a wish for the menu of something, that came from the keyboard. */
export const isByKey = (event: MouseEvent): boolean =>
  event.type === 'contextmenu' ? event.button !== buttons.right && !event.ctrlKey : event.detail === 0

export const didUserIntentToOpenContentInANewTab = (event: MouseEvent | KeyboardEvent): boolean =>
  event.type !== 'contextmenu' &&
  (event.ctrlKey || event.shiftKey || event.metaKey || ('button' in event && event.button === buttons.middle))

/** Whoever presses a key twice in less time, in milliseconds, has not looked at what the first press has brought. */
export const hasteMs = 500
export const isHasty = (since: number, now = performance.now()): boolean => now - since < hasteMs
