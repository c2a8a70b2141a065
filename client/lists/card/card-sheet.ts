/**
 * The actions of a card on phones and tablets: a sheet, since there is no room beside the card. Its title is edited in the
 * open entry there, and its tick is always in sight.
 */
import { enterControlEditMode, getValueText } from '#client/controls'
import { ignoreCancel, type Observable, peek, type Scope, text } from '#client/core'
import { MenuDialog, type MenuItem, type MenuItems } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import type { CardList } from './card-list'
import { drawCardMenu } from './card-menu'
import { followMenuContext } from './menu-context'

interface CardSheet {
  /**
   * Handed on twice: as the toggle element of the sheet, and as the element at which a field is
   * edited.
   */
  card: HTMLElement
  cards: CardList
  entry$: Observable<ListEntry>
  additionalControls(): MenuItems
}

export function openCardSheet(scope: Scope, { card, cards, entry$, additionalControls }: CardSheet): void {
  // Lasts as long as the sheet. `finally` below ends it however the sheet closes, and following
  // the menu context stops with it.
  const life = scope.child('card sheet')
  const context$ = followMenuContext(life, cards, entry$)
  const getCell = (element: ListElement) => ({
    entry: entry$.getValue(),
    element,
    context: cards.cellContext$.getValue(),
  })

  /** The first field of this type, with its value. Readers would press it in vain. */
  function editItem(type: 'Date' | 'Persons'): MenuItem | false {
    const element = cards.listElements$
      .getValue()
      .find(({ elementcategory }) => elementcategory === elementcategoriesByName[type].id)
    if (!element || cards.cellContext$.getValue().isReadOnly || isEntryValueReadOnlyForElement(element)) return false
    return {
      title: element.name,
      icon: type === 'Date' ? 'calendar' : 'user',
      value: getValueText(getCell(element)),
      // Runs on the caller's `scope`, because `life` ends with the sheet and would take the editor
      // along. List, entry and context are read at the press, while the element is the one found
      // when the item was built.
      onPress: () =>
        void enterControlEditMode(scope, {
          list: peek(cards.list$),
          listElement: element,
          listEntry: peek(entry$),
          domElement: card,
          context: peek(cards.cellContext$),
        }).catch(ignoreCancel),
    }
  }

  function share(): void {
    // An entry without a `shortId` is addressed by its `uuid`. Without a `displayString` the link
    // gets an empty name and the share no text.
    const { displayString, shortId, uuid } = peek(entry$)
    const place = {
      listShortId: peek(cards.list$).shortId,
      entryAllId: shortId ?? uuid,
      entryName: displayString ?? '',
    }
    const link = scope.service('TavrikUrlService').getEntryHref({ ...place, includeView: false, absolute: true })
    if (link) void scope.service('TavrikShareService').shareLink({ link, text: displayString ?? undefined })
  }

  // A function, not a finished list: a call reads entry, context and rights afresh, so a field
  // that has become read-only loses its item at the next call.
  const items = (): MenuItems => [
    editItem('Date'),
    editItem('Persons'),
    { title: text('ENTRY_DETAILS.SHARE'), icon: 'share', onPress: share },
    ...additionalControls(),
    'line',
    ...drawCardMenu(context$.getValue()),
  ]
  // The heading is read once, so a rename while the sheet is open doesn't change it.
  void scope
    .service('TavrikUiDialogService')
    .createDialog(MenuDialog, { items, heading: peek(entry$).displayString ?? '' }, { toggleElement: card })
    .open()
    .catch(ignoreCancel)
    .finally(() => life.end())
}
