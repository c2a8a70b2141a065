/**
 * Renaming an entry on its card. A right click lifts the card out of the page, with what else can be done beside it.
 * Always true: the text belongs to the entry whose title was opened, whatever the card shows when the edit ends.
 */
import { isReadable, offerArchivedText } from '#client/controls'
import {
  isByKey,
  isVirtualOccurrence,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  tavrikIsOnMobile,
} from '#client/core'
import { type InlineEditEnd, inlineEdit, inlineEditOf, type MenuItems, pastedFiles } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { unescapeHtml } from '#shared/text/escape'
import { getListEntryUpdateOrCreateParams } from '../open-list/entry-helpers'
import { type CardEvents, emitCardEvent } from './card-events'
import type { CardList } from './card-list'
import { liftCard } from './edit-overlay'

interface TitleEditing {
  cards$: Observable<CardList>
  entry$: Observable<ListEntry>
  getCard(): HTMLElement | null
  /** They stand first among the actions. */
  additionalControls(): MenuItems | undefined
  onFilesPasted(files: readonly File[]): void
}

interface EditedTitle {
  entry: ListEntry
  listElements: readonly ListElement[]
}

export function editTitle(scope: Scope, { cards$, entry$, getCard, additionalControls, onFilesPasted }: TitleEditing) {
  const store = scope.service('TavrikStore')
  const appConfig = scope.service('appConfig')
  const isEditing$ = ObservableValue(false)
  let edited: EditedTitle | undefined
  let titleElement: HTMLElement | null = null
  let isLifted = false
  let isBegunWithActions = false
  let isFirstTitle = false
  let whileEditing: Scope | undefined

  /** Absent where the title can't be edited. */
  function findTitleElement(): ListElement | undefined {
    const { list$, listElements$, cellContext$ } = cards$.getValue()
    const listEntry = entry$.getValue()
    const isFixed = cellContext$.getValue().isReadOnly || isVirtualOccurrence(listEntry) || !isReadable(listEntry)
    const listElement = isFixed ? undefined : listElements$.getValue().find(({ isPrimary }) => isPrimary)
    if (!listElement || isEntryValueReadOnlyForElement(listElement)) return undefined
    const context = { list: list$.getValue(), listElement, listEntry }
    return appConfig.getInContext('tavrikUiBadge.isEntryValueEditable', context) === false ? undefined : listElement
  }

  function begin(): false | { value: string } {
    const primary = tavrikIsOnMobile ? undefined : findTitleElement()
    if (!primary) return false
    const entry = peek(entry$)
    edited = { entry, listElements: peek(peek(cards$).listElements$) }
    setEditing(true)
    return { value: unescapeHtml(entry[`${primary.uuid}_text`] ?? '') }
  }

  /** When saving fails, the editor stays open with its text. */
  async function finish({ newValue, oldValue }: InlineEditEnd): Promise<void> {
    if (!edited) return
    const { listElements } = edited
    const present = peek(entry$)
    const entry = present.uuid === edited.entry.uuid ? present : edited.entry
    if (newValue !== oldValue) {
      const values = getListEntryUpdateOrCreateParams({ text: newValue, listElements, listEntry: entry })
      const { listId, uuid } = entry
      const options = isFirstTitle ? { undoAs: { step: uuid, action: 'CREATE_LIST_ENTRY' as const } } : undefined
      const saved = await store.dispatch(store.entry({ listId, uuid }).update(values), options)
      // The card has left the page with its editor.
      if (!edited.entry.deprecated_at && saved.entry?.deprecated_at)
        void offerArchivedText(scope, { ...entry, movedTo: saved.entry.movedTo }, newValue)
    }
    edited = undefined
    setEditing(false)
  }

  function setEditing(isEditing: boolean): void {
    if (isEditing === peek(isEditing$)) return
    isEditing$.setValue(isEditing)
    whileEditing?.end()
    const card = getCard()
    if (card)
      emitCardEvent(card, 'tavrik-badge-edit-status-changed', {
        isEditing,
        entry: peek(entry$),
        list: peek(peek(cards$).list$),
      })
    if (!isEditing || !card) return
    const editing = scope.child('title editing')
    whileEditing = editing
    editing.listen<ClipboardEvent>(document, 'paste', event => {
      const files = pastedFiles(event)
      if (!files.length) return
      onFilesPasted(files)
      // A new entry that stays without a title would go again, and take them along.
      const edit = getEdit()
      if (!isFirstTitle || edit?.getValue()) return
      edit?.setValue(files[0]?.name ?? '')
      edit?.focus()
    })
    // The editor is in the page by then.
    if (isLifted)
      editing.after(0, () =>
        liftCard(editing, {
          card,
          entry$,
          cards: peek(cards$),
          additionalControls,
          getEdit,
          beginsWithActions: isBegunWithActions,
        }),
      )
  }
  const getEdit = () => inlineEditOf(titleElement)

  /** Whoever asks for the actions by a key is led to them, and not into the title. */
  function start({ withActions = false, beginsWithActions = false, isNew = false } = {}): void {
    isLifted = withActions
    isBegunWithActions = beginsWithActions
    isFirstTitle = isNew
    getEdit()?.start()
  }
  // A row that goes on to show another entry leaves no editor behind.
  scope.own(entry$.onChange(({ uuid }) => edited && uuid !== edited.entry.uuid && getEdit()?.end()))

  return {
    isEditing$: isEditing$.readOnly(),
    start,
    hasActions: () => findTitleElement() !== undefined,
    /** For the element that shows the title. */
    title: (element: HTMLElement): Stop => {
      titleElement = element
      return inlineEdit(scope, { on: 'none', onEditStart: begin, onEditEnd: finish })(element)
    },
    /** For the card's element: the ways into an edit. */
    opener(card: HTMLElement): Stop {
      const listeners = scope.child('card')
      listeners.listen<CustomEvent<CardEvents['tavrik-badge-go-into-title-edit-mode'] | null>>(
        card,
        'tavrik-badge-go-into-title-edit-mode',
        ({ detail }) => start({ isNew: detail?.isNew }),
      )
      if (!tavrikIsOnMobile) {
        listeners.listen<MouseEvent>(card, 'contextmenu', event => {
          if (event.defaultPrevented) return
          event.preventDefault()
          start({ withActions: true, beginsWithActions: isByKey(event) })
        })
      }
      return () => listeners.end()
    },
  }
}
