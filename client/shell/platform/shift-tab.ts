/**
 * WebKit on Linux tells of Shift+Tab as of a key that it doesn't know. Tables, notes and dialogs then let it pass, and the
 * browser led people away from what they were writing.
 */
export function nameShiftTab(page: EventTarget = window): void {
  const name = (event: Event) => {
    const { key, code } = event as KeyboardEvent
    if (code === 'Tab' && key === 'Unidentified') Object.defineProperty(event, 'key', { value: 'Tab' })
  }
  page.addEventListener('keydown', name, { capture: true })
}
