/**
 * `tavrikBadgeEditShadow`: while a title is edited, its card is lifted out of the page, everything else is dimmed, and
 * the actions of the entry stand beside it.
 * Only the card itself moves. The element around it stays, keeps the card's size, and gets the card back at the end.
 */
import './edit-overlay.css'
import { component, directive, leaving, mount, moveInto, type Observable, type Scope, text } from '#client/core'
import { type InlineEdit, MenuEntries, type MenuItem, type MenuItems, moveByKeys } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { CardList } from './card-list'
import { type CardMenuContext, drawCardMenu } from './card-menu'
import { followMenuContext } from './menu-context'
import { type LiftedCardBox, placeActions, placeCard } from './placement'

interface LiftedCard {
  card: HTMLElement
  entry$: Observable<ListEntry>
  cards: CardList
  additionalControls(): MenuItems | undefined
  getEdit(): InlineEdit | undefined
  /** The focus goes to the first of them, and letters find one, as in other menus. */
  beginsWithActions: boolean
}

export function liftCard(scope: Scope, given: LiftedCard): void {
  const { card, entry$, cards, additionalControls, getEdit, beginsWithActions } = given
  const home = card.parentElement
  if (!home || scope.isEnded) return
  const events = scope.service('TavrikGlobalEventService')
  const overlay = Object.assign(document.createElement('tavrik-badge-edit-shadow'), {
    className: 'tavrik-badge-edit-shadow',
  })
  // Clicks in here concern no dialog around the card.
  overlay.setAttribute('keep-dialogs-open-on-click', '')
  const place = document.createElement('div')
  place.className = 'tavrik-badge-edit-shadow__badge-container'
  const island = document.createElement('div')
  overlay.append(place, island)
  document.body.append(overlay)
  leaving(overlay)
  scope.own(() => overlay.remove())

  const box = card.getBoundingClientRect()
  const size = { width: innerWidth, height: innerHeight }
  const lifted = placeCard(box, size)
  Object.assign(home.style, { display: 'block', flex: 'none', width: `${box.width}px`, height: `${box.height}px` })
  Object.assign(place.style, {
    left: `${lifted.left}px`,
    top: `${lifted.top}px`,
    width: `${lifted.width}px`,
    maxHeight: `${lifted.height}px`,
  })
  // The editor loses the focus for a moment, which must not end the edit.
  getEdit()?.setKeepOpen(true)
  moveInto(place, card)
  getEdit()?.focus()
  getEdit()?.setKeepOpen(false)
  scope.own(() => {
    moveInto(home, card)
    home.removeAttribute('style')
  })

  const end = () => {
    getEdit()?.setKeepOpen(false)
    // From there it goes back to what opened the actions.
    getEdit()?.focus()
    getEdit()?.end()
  }
  scope.listen(overlay, 'mousedown', ({ target }) => {
    if (target === overlay) end()
    else if (island.contains(target as Node)) getEdit()?.setKeepOpen(true)
  })
  scope.listen(card, 'focusin', () => getEdit()?.setKeepOpen(false))
  /** From the title through the actions and round again: the page behind is dimmed. */
  function moveFocus(by: 1 | -1): void {
    const items = [...island.querySelectorAll<HTMLElement>('[role^=menuitem]:not(:disabled)')]
    const stops = [null, ...items]
    const present = Math.max(0, stops.indexOf(document.activeElement as HTMLElement))
    const next = stops.at((present + by) % stops.length)
    if (next) getEdit()?.setKeepOpen(true)
    if (next) next.focus()
    else getEdit()?.focus()
  }
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    const target = event.target as Node
    // An action that changes its words loses the focus to the page.
    const isInActions = island.contains(target) || target === document.body
    if (!isInActions && !overlay.contains(target)) return
    if (event.key === 'Tab') {
      event.preventDefault()
      moveFocus(event.shiftKey ? -1 : 1)
    } else if (isInActions && events.isEscapeKey(event)) {
      event.preventDefault()
      end()
    } else if (beginsWithActions || !isInActions) return
    else if (event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey) getEdit()?.focus()
  })

  const context$ = followMenuContext(scope, cards, entry$)
  const getBox = (): LiftedCardBox => card.getBoundingClientRect()
  mount(scope, island, <EntryActions context$={context$} more={additionalControls} getCardBox={getBox} onEnd={end} />)
  const menu = island.querySelector<HTMLElement>('[role=menu]')
  if (!beginsWithActions || !menu) return
  getEdit()?.setKeepOpen(true)
  scope.own(moveByKeys(menu))
}

interface EntryActionsProps {
  context$: Observable<CardMenuContext>
  more: () => MenuItems | undefined
  getCardBox: () => LiftedCardBox
  onEnd: () => void
}

const EntryActions = component<EntryActionsProps>('tavrikBadgeEditShadow', ({ context$, more, getCardBox, onEnd }) => {
  const placed = directive((menu: HTMLElement) => {
    // It grows when it is known whether the entry is followed.
    const observer = new ResizeObserver(() => {
      const size = { width: innerWidth, height: innerHeight }
      const { left, top } = placeActions(getCardBox(), menu.getBoundingClientRect(), size)
      Object.assign(menu.style, { left: `${left}px`, top: `${top}px` })
    })
    observer.observe(menu)
    return () => observer.disconnect()
  })
  const press = ({ onPress, staysOpen }: MenuItem) => {
    if (!staysOpen) onEnd()
    onPress?.()
  }
  return () => (
    <div
      class="tavrik-badge-edit-shadow__controls-list ui-menu"
      role="menu"
      aria-label={text('CARD.ACTIONS')}
      ref={placed}
    >
      <MenuEntries items={[...(more() ?? []), 'line', ...drawCardMenu(context$.getValue())]} onPress={press} />
    </div>
  )
})
