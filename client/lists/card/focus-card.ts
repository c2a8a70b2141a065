/**
 * Arrow keys select cards, and the focus goes with them. So the card is read out, and Space lifts the one that is
 * selected. What leaves the view hands the focus to its neighbour: else the keys would begin at the top of the page.
 */
import { sortBy } from 'es-toolkit'
import type { Scope } from '#client/core'
import { isFocusFree } from '#client/ui'
import { findCard, isCardShown } from './card-events'

/**
 * Once the card is in sight. Fields and dialogs keep the focus, and an open entry follows the selection by itself. The
 * tick of another card doesn't: Space would go on ticking that one.
 */
export function focusCard(uuid: string): void {
  const { activeElement } = document
  if (activeElement?.closest('.tavrik-ui-dialog, input:not([type=checkbox]), textarea, select, [contenteditable]'))
    return
  if (document.querySelector('.tavrik-ui-dialog--entry')) return
  const main = document.querySelector('main')
  const card = main && findCard(main, uuid)
  if (card !== activeElement) card?.focus({ preventScroll: true })
}

/** Arrows go on from the card to which somebody came by Tab. */
export function listenForTabToCard(scope: Scope, goOnFrom: (uuid: string) => void): void {
  scope.listen<KeyboardEvent>(document, 'keyup', ({ key }) => {
    const uuid = document.activeElement?.closest('.tavrik-badge')?.getAttribute('list-entry-uuid')
    if (key === 'Tab' && uuid) goOnFrom(uuid)
  })
}

const findCards = (inside: Element) => [...inside.querySelectorAll<HTMLElement>('.tavrik-badge')].filter(isCardShown)

/** Leaves a field among cards for the one below it, or above where none comes below; without any for `origin`. */
export function leaveForCard(field: HTMLElement, origin?: Element | null): void {
  let around = field.parentElement
  while (around && !around.matches('main, .tavrik-ui-dialog') && !findCards(around).length)
    around = around.parentElement
  const topOf = (element: Element) => element.getBoundingClientRect().top
  // Rows don't stand in the page in the order in which they are seen.
  const cards = sortBy(around ? findCards(around) : [], [topOf])
  const next = cards.find(card => topOf(card) > topOf(field)) ?? cards.at(-1) ?? origin
  // The field may go with the focus, and what stands around it then is drawn anew.
  field.blur()
  if (next instanceof HTMLElement) next.focus({ preventScroll: true })
}

/** While a list is open: the card with the focus may be archived, ticked off or moved, by anybody. */
export function keepFocusAmongCards(scope: Scope): void {
  const collection = scope.service('CollectionService')
  let shown = collection.getVisibleEntries()
  let focused: string | undefined
  scope.listen<FocusEvent>(document, 'focusin', ({ target }) => {
    const card = (target as Element).closest('main .tavrik-badge')
    focused = card?.getAttribute('list-entry-uuid') ?? undefined
  })
  scope.own(
    collection.onVisibleEntriesChanged(entries => {
      const before = shown
      shown = entries
      // First what is nearly always so: every change of a long list passes here.
      const isFocused = ({ uuid }: { uuid: string }) => uuid === focused
      if (focused === undefined || entries.some(isFocused)) return
      const place = before.findIndex(isFocused)
      if (place < 0) return
      const left = new Set(entries.map(({ uuid }) => uuid))
      const isLeft = ({ uuid }: { uuid: string }) => left.has(uuid)
      const next = before.slice(place).find(isLeft) ?? before.slice(0, place).findLast(isLeft)
      // By then the view has drawn what is left. The element of the card may show another entry.
      scope.after(0, () => {
        const { activeElement } = document
        if (next && (isFocusFree() || activeElement?.closest('main .tavrik-badge'))) focusCard(next.uuid)
      })
    }),
  )
}
