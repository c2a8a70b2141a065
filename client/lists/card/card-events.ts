/**
 * What an entry card tells the elements around it, and what it hears. They are events of its element, so that a view
 * finds a card by its `list-entry-uuid` and drives it, wherever the card stands.
 */
import type { Scope, Stop } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'

export interface CardEvents {
  /** A title began or ended being edited. */
  'tavrik-badge-edit-status-changed': { isEditing: boolean; entry: ListEntry; list: List }
  /** Edits the title right where the card stands, without the actions beside it. */
  'tavrik-badge-go-into-title-edit-mode': { isNew: boolean }
}

export const emitCardEvent = <Name extends keyof CardEvents>(
  element: Element | null | undefined,
  name: Name,
  detail: CardEvents[Name],
): void => void element?.dispatchEvent(new CustomEvent(name, { detail, bubbles: true }))

/** Rows that wait for their next entry stay in the page, out of sight, with the card of their last one. */
export const isCardShown = (card: Element): boolean => card.checkVisibility({ visibilityProperty: true })

/** The first card of the entry inside an element. */
export const findCard = (inside: ParentNode, entryUuid: string): HTMLElement | null =>
  [...inside.querySelectorAll<HTMLElement>(`.tavrik-badge[list-entry-uuid="${CSS.escape(entryUuid)}"]`)].find(
    isCardShown,
  ) ?? null

/**
 * Lets the user type the title of a card that is on the page. `isNew`: it is the first one of an entry that was created
 * as the undo step of its uuid, and becomes part of that step.
 */
export const editTitleOfCard = (inside: ParentNode, entryUuid: string, { isNew = false } = {}): void =>
  emitCardEvent(findCard(inside, entryUuid), 'tavrik-badge-go-into-title-edit-mode', { isNew })

/**
 * For what shows cards: `ref={holdEditedCards(scope, entries)}`. Whoever types in a card keeps it there, whatever others
 * make of the entry meanwhile.
 */
export function holdEditedCards(scope: Scope, entries: { hold(uuid: string): Stop }) {
  let letGo: Stop = () => {}
  scope.own(() => letGo())
  return (element: HTMLElement): Stop =>
    scope.listen<CustomEvent<CardEvents['tavrik-badge-edit-status-changed']>>(
      element,
      'tavrik-badge-edit-status-changed',
      ({ detail }) => {
        letGo()
        letGo = detail.isEditing ? entries.hold(detail.entry.uuid) : () => {}
      },
    )
}
