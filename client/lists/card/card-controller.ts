/** The state of one entry card, and what it does when the user acts on it. */
import {
  directive,
  ignoreCancel,
  isByKey,
  type Live,
  type Observable,
  ObservableValue,
  peek,
  restingPress,
  type Scope,
  tavrikIsOnMobile,
} from '#client/core'
import { fileDragAndDrop, userDndTarget } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import {
  assignUser,
  type ClickOutcome,
  decideClick,
  isOnCover,
  isOnOwnControl,
  openOccurrence,
  uploadFilesForEntry,
} from './card-actions'
import { type CardList, followCardList } from './card-list'
import { openCardSheet } from './card-sheet'
import { findCoverFile, findFilesElement, followCover } from './cover'
import type { EntryCardProps } from './entry-card'
import { editTitle } from './title-editing'

export function makeCardController(scope: Scope, props: Live<EntryCardProps>) {
  const cards$ = followCardList(scope, props.list$)
  const entry$ = followEntry(scope, props.entry$, cards$)
  const list$ = scope.ComputedObservableValue(() => cards$.getValue().list$.getValue())
  const selection = scope.service('CollectionServiceSelectedEntries')
  const filters = scope.service('ListFilterService')
  const urls = scope.service('TavrikUrlService')
  let cardElement: HTMLElement | null = null

  const identify = ({ listId, uuid, deprecated_at }: ListEntry) => ({
    listId,
    listEntryUuid: uuid,
    isDeprecated: Boolean(deprecated_at),
  })
  const isSelected$ = scope.ComputedObservableValue(() => selection.isListEntrySelected(identify(entry$.getValue())))
  // The archive has boxes of its own, and the list behind it goes on as it was.
  const isSelecting$ = scope.ComputedObservableValue(
    () =>
      !entry$.getValue().deprecated_at && selection.isEntrySelectionModeActive({ listId: entry$.getValue().listId }),
  )
  const toggleSelection = () => selection.toggleListEntrySelected(identify(peek(entry$)))

  /** From then on, a click is enough for the others. */
  function select(): void {
    const { listId, deprecated_at } = peek(entry$)
    if (!deprecated_at) selection.setEntrySelectionModeActive({ listId, active: true })
    toggleSelection()
  }

  const showsCover = () => (props.imagePosition$.getValue() ?? 'none') !== 'none'
  const coverFile$ = scope.ComputedObservableValue(() =>
    showsCover() ? findCoverFile(entry$.getValue(), cards$.getValue().listElements$.getValue()) : undefined,
  )
  const { cover$, retry: retryCover } = followCover(scope, coverFile$)

  /** With the other files of its field. What is drawn on it becomes a new file there. */
  async function openCover(): Promise<void> {
    const entry = peek(entry$)
    const file = peek(coverFile$)
    const element = findFilesElement(peek(peek(cards$).listElements$))
    if (!file || !element) return
    await scope.service('TavrikFileService').openPreviewForElement({
      entry,
      element,
      file,
      handleAnnotations: canEdit()
        ? async ({ file, filePreviewDialog }) => {
            await uploadFilesForEntry(scope, peek(list$), entry, [file])
            await filePreviewDialog.cancel()
          }
        : undefined,
    })
  }

  const canEdit = () => !peek(peek(cards$).cellContext$).isReadOnly
  const upload = (files: readonly File[]) => {
    if (canEdit()) void uploadFilesForEntry(scope, peek(list$), peek(entry$), files)
  }
  const title = editTitle(scope, {
    cards$,
    entry$,
    getCard: () => cardElement,
    additionalControls: () => props.additionalControls(),
    onFilesPasted: upload,
  })
  if (peek(props.startInEditMode$)) scope.after(0, () => title.start())

  const getPlace = () => {
    const { shortId, uuid, displayString } = entry$.getValue()
    const listShortId = list$.getValue().shortId
    return {
      listShortId,
      entryAllId: shortId ?? uuid,
      entryName: displayString ?? undefined,
      relativeToCurrentState: true,
    }
  }
  function open(event: MouseEvent | KeyboardEvent): void {
    const listEntry = peek(entry$)
    const openAsModal = peek(props.openAsModal$) === true
    props.onOpen({ openAsModal, listEntry })
    if (peek(props.noActionOnOpen$)) return
    if (openAsModal)
      void scope
        .service('EntryService')
        .openEntryModal({ list: peek(list$), listEntry })
        .catch(ignoreCancel)
    else void urls.goToEntryState({ ...getPlace(), event })
  }

  function openActions(event?: MouseEvent): void {
    if (!tavrikIsOnMobile) title.start({ withActions: true, beginsWithActions: event && isByKey(event) })
    else if (cardElement && !peek(isSelecting$))
      openCardSheet(scope, {
        card: cardElement,
        cards: peek(cards$),
        entry$,
        additionalControls: () => props.additionalControls() ?? [],
      })
  }

  const readState = () => ({
    entry: peek(entry$),
    isEditing: peek(title.isEditing$),
    isSelectionModeActive: peek(isSelecting$),
  })
  function act(outcome: ClickOutcome, event: MouseEvent | KeyboardEvent): void {
    if (outcome === 'select') select()
    else if (outcome === 'open-occurrence') void openOccurrence(scope, peek(entry$), peek(list$))
    else if (outcome === 'open-cover' && peek(cover$).state === 'failed') void retryCover()
    else if (outcome === 'open-cover') void openCover()
    else if (outcome === 'open') open(event)
  }

  return {
    cards$,
    entry$,
    list$,
    cover$,
    isSelected$,
    isSelecting$,
    isEditing$: title.isEditing$,
    getHref: () => urls.getEntryHref(getPlace()),
    /** What the filter of the open list looks for in the titles. */
    getSearchedTexts(): readonly string[] {
      const primary = cards$
        .getValue()
        .listElements$.getValue()
        .find(({ isPrimary }) => isPrimary)
      return primary ? filters.findSearchedTexts(primary) : []
    },
    hasActions: title.hasActions,
    openActions,
    title: directive(title.title),
    element: directive(
      (element: HTMLElement) => {
        cardElement = element
        return () => (cardElement = null)
      },
      title.opener,
      restingPress(scope, openActions),
      fileDragAndDrop(scope, upload, { addOverlay: true }),
      userDndTarget(scope, user => {
        if (canEdit()) void assignUser(scope, peek(list$), () => peek(entry$), user)
      }),
    ),

    press(event: MouseEvent): void {
      const target = event.target as Element
      const isOwnControl = isOnOwnControl(target)
      const outcome = decideClick({
        ...readState(),
        isHandled: event.defaultPrevented,
        isEndOfDrag: event.detail > 0 && scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick(),
        isAltPressed: event.altKey,
        isOnOwnControl: isOwnControl,
        isOnCover: isOnCover(target),
      })
      // A tick in there does its work by its own default.
      if (!isOwnControl) event.preventDefault()
      act(outcome, event)
    },
    pressKey(event: KeyboardEvent): void {
      const isOnCard = event.target === cardElement
      // A press leaves the focus on the link of the title, which Enter follows by itself.
      if (event.defaultPrevented || !(isOnCard || event.target instanceof HTMLAnchorElement)) return
      if (event.key === 'Enter' && isOnCard) act(decideClick({ ...readState(), isAltPressed: event.altKey }), event)
      // Of several selected ones it changes all, which is for the list to do.
      else if (event.key === 'F2' && selection.countSelectedListEntries({ listId: peek(entry$).listId }) < 2)
        title.start()
      else return
      event.preventDefault()
    },
  }
}

/** The entry that the card was given last, with what the store has told of it since. */
function followEntry(scope: Scope, given$: Observable<ListEntry>, cards$: Observable<CardList>): Observable<ListEntry> {
  const entry$ = ObservableValue(peek(given$))
  const show = (entry: ListEntry) => entry === peek(entry$) || entry$.setValue(entry)
  scope.own(given$.onChange(show))
  const uuid$ = scope.ComputedObservableValue(() => entry$.getValue().uuid)
  let stop = () => {}
  scope.own(
    ObservableValue.stream([cards$, uuid$], (cards, uuid) => {
      stop()
      stop = cards.followEntry(uuid, show)
    }),
  )
  scope.own(() => stop())
  return entry$.readOnly()
}
