/**
 * The focus begins at the present choice. Arrows, Home, End and first letters move it, as in menus everywhere. A menu that
 * can have the focus itself keeps it until then: whoever opens that by pressing Enter twice has chosen nothing.
 */
import type { Stop } from '#client/core'

/** In milliseconds: letters typed within it are one word. */
const typingPause = 500

export function moveByKeys(menu: HTMLElement): Stop {
  let typed = ''
  let typedAt = 0

  const getItems = () => [...menu.querySelectorAll<HTMLElement>('[role^=menuitem]:not(:disabled)')]

  const findNext = (event: KeyboardEvent, items: readonly HTMLElement[]): HTMLElement | undefined => {
    const present = items.indexOf(document.activeElement as HTMLElement)
    if (event.key === 'ArrowDown') return items[(present + 1) % items.length]
    if (event.key === 'ArrowUp') return items.at(Math.max(present, 0) - 1)
    if (event.key === 'Home') return items[0]
    if (event.key === 'End') return items.at(-1)
    if (event.key.length > 1 || event.key === ' ' || event.ctrlKey || event.metaKey || event.altKey) return undefined
    typed = event.timeStamp - typedAt < typingPause ? typed + event.key.toLowerCase() : event.key.toLowerCase()
    typedAt = event.timeStamp
    // The same letter again goes on to the next word with it.
    const from = typed.length > 1 ? present : present + 1
    return [...items.slice(from), ...items.slice(0, from)].find(item =>
      item.textContent?.trim().toLowerCase().startsWith(typed),
    )
  }
  const move = (event: KeyboardEvent) => {
    const next = findNext(event, getItems())
    if (!next) return
    event.preventDefault()
    next.focus()
  }
  const beginning = menu.hasAttribute('tabindex') ? menu : getItems()[0]
  const present = getItems().find(item => item.ariaChecked === 'true') ?? beginning
  present?.focus({ preventScroll: true })
  menu.addEventListener('keydown', move)
  return () => menu.removeEventListener('keydown', move)
}
