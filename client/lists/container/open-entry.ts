/**
 * The entry that the address names, beside the list.
 * Always true: of two that are asked for in a row the later one is shown, however long the first takes.
 */
import { carryOut, findService, type Observable, peek, type Scope, text } from '#client/core'
import { describeError, leaveClosedEntry } from '#client/shell'
import type { Dialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikError } from '#shared/errors/errors'
import { normalizeStringForLink } from '#shared/text/link'

const onExit = 'list.entry:onExit'

/** `isShownByView$`: the view shows open entries itself. Undefined until the view is known. */
export function showOpenEntry(
  scope: Scope,
  list$: Observable<List>,
  isShownByView$: Observable<boolean | undefined>,
): void {
  const urls = scope.service('TavrikUrlService')
  const store = scope.service('TavrikStore')
  const bus = scope.service('ApplicationEventBus')
  const listId = peek(list$).id
  /** Until another list has taken the place of this one, the address names an entry of that one already. */
  const isOfThisList = ({ listShortId }: { listShortId?: unknown }) => {
    const { id, uuid, shortId } = peek(list$)
    return listShortId === undefined || [shortId, uuid, String(id)].includes(String(listShortId))
  }
  const entryAllId$ = scope.ComputedObservableValue(() => {
    const { name, params } = urls.state$.getValue()
    return name === urls.getEntryStateName() && isOfThisList(params) ? (params.entryAllId as string) : undefined
  })
  let latest = 0
  let dialog: Dialog<unknown> | undefined
  const close = () => {
    void dialog?.cancel(onExit)
    dialog = undefined
  }

  /** On a new device the view comes after the entry. */
  const isShownByView = () =>
    new Promise<boolean>(resolve => {
      const known = peek(isShownByView$)
      if (known !== undefined) return resolve(known)
      const stop = isShownByView$.onChange(isShown => {
        if (isShown === undefined) return
        stop()
        resolve(isShown)
      })
      scope.own(stop)
      return undefined
    })

  async function open(listEntry: ListEntry, question: number): Promise<void> {
    if (await isShownByView()) return
    const made = await scope.service('EntryService').getEntryDetailsDialog({ list: peek(list$), listEntry })
    if (question !== latest || scope.isEnded) return
    close()
    dialog = made
    const leaveAddress = () => {
      const screen = urls.getViewState()
      const next = findService(scope, 'TavrikRouter')?.globals.transition?.to().name
      // With its list an entry goes, too: whoever is being led out of that must not be held there.
      if (!next || next.startsWith(screen.name)) leaveClosedEntry(urls, screen, ['listShortId', 'v'])
    }
    let wasShown = false
    const shown = made.open({
      dockableAs: 'entryDetails',
      preferredDockMode: 'outerRight',
      // It goes when the address names no entry any more, not with the change of state that brings it.
      shouldCloseOnStateChange: () => false,
      onToggle: () => {
        wasShown = true
      },
      onClosingAnimationComplete(reason) {
        if (reason !== onExit && reason !== reasonsToCloseDialog.stateChange) leaveAddress()
      },
    })
    try {
      await shown
    } catch (error) {
      // Without a connection its code may not be here yet. The address names it no more, so that the next press opens it.
      if (!wasShown && question === latest && !scope.isEnded) leaveAddress()
      throw error
    }
  }

  async function enter(entryAllId: string): Promise<void> {
    const question = ++latest
    const listEntry = await store.entries({ listId }).loadEntryUsingAllId({ listEntryAllId: entryAllId })
    if (question !== latest || scope.isEnded) return
    bus.emit('tavrik-entry-opened', { list: peek(list$), listEntry })
    // It ends by being closed; and where it can't be made, the list is of use all the same.
    carryOut(open(listEntry, question))
    const entryName = normalizeStringForLink(listEntry.displayString ?? '')
    // Only for people to read: the entry stays open also where another step overtakes this one.
    await Promise.allSettled([urls.goToState({ name: '.', params: { entryName }, options: { location: 'replace' } })])
  }

  function tellMissing(error: unknown): void {
    if (scope.isEnded) return
    scope
      .service('ToastService')
      .error(text('LIST.ENTRY_NOT_OPENED'), { message: describeError(TavrikError.from(error)) })
    void urls.goToViewState({ options: { location: 'replace' } })
  }

  function leave(): void {
    latest++
    close()
    bus.emit('tavrik-entry-closed')
  }
  scope.own(
    entryAllId$.stream((entryAllId, before) => {
      if (entryAllId === undefined) return before === undefined ? undefined : leave()
      const question = latest + 1
      enter(entryAllId).catch(error => question === latest && tellMissing(error))
      return undefined
    }),
  )
  scope.own(() => peek(entryAllId$) !== undefined && leave())
}
