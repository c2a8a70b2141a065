/**
 * New nodes, one after the other, as fast as people type: a node is asked for, made and drawn, and then its title is
 * open. What was typed meanwhile is in it, or was its whole title already.
 */
import { delay } from 'es-toolkit'
import { carryOut, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { withoutSearch } from '#client/filters'
import type { ListViewContext } from '#client/lists'
import { editTitleOfCard, findCard } from '#client/lists/card'
import { inlineEditOf, isConfirmed } from '#client/ui'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { NodeOffset } from '#shared/views/map-nodes'
import type { Scene } from './scene'
import type { Surface } from './surface'
import type { EndKey, TypingAhead } from './typing-ahead'

interface Growth {
  context: ListViewContext
  scene: Scene
  surface: Surface
  typing: TypingAhead
  /**
   * Makes the entry, with its place on the map, and answers with the id of its node. Its uuid is the undo step: for
   * whoever types it, an entry and its title are one.
   */
  create(parent: string | undefined, values: NewEntry, place?: NodeOffset): Promise<{ id: string; entry: ListEntry }>
}

/** In milliseconds: a node that is not drawn by then, however busy the device, stands for itself. */
const maxWaitMs = 10_000

/** Where new entries are made in a dialog, there is nothing to type on the map: the button in the bar opens that. */
export function withoutDialogs(scope: Scope, { rights, list$ }: ListViewContext): ListViewContext['rights'] {
  const creation = scope.service('EntryService')
  const canCreate$ = scope.ComputedObservableValue(
    () => rights.canCreate$.getValue() && !creation.useDialogForCreationOfEntriesInList({ list: list$.getValue() }),
  )
  return { ...rights, canCreate$ }
}

export function makeGrowth(scope: Scope, { context, scene, surface, typing, create }: Growth) {
  const { list$, listElements$, filterTree$, selection, rights } = context
  const store = scope.service('TavrikStore')
  const collection = scope.service('CollectionService')
  const confirms = scope.service('TavrikConfirmService')
  const { getCurrentUserId } = scope.service('AuthenticationService')
  let isGrowing = false

  async function makeValues(title: string): Promise<NewEntry> {
    const list = peek(list$)
    const values = collection.getListEntryUpdateOrCreateParams({ text: title, list, listElements: peek(listElements$) })
    const filter = withoutSearch(peek(filterTree$) ?? {})
    if (!filter) return values
    const matching = await store
      .entries({ listId: list.id })
      .tryToMatchFilter({ listEntry: values, filter, userId: getCurrentUserId() })
    return { ...values, ...matching }
  }

  /** On phones a card has no room for its editor, so the title comes first. */
  async function askForTitle(): Promise<string | undefined> {
    if (!tavrikIsOnMobile) return ''
    let title = ''
    const question = confirms.prompt({
      title: text('MINDMAP.NEW_TITLE'),
      inputPlaceholder: text('MINDMAP.TITLE'),
      okButtonText: text('MINDMAP.ADD'),
    })
    const isAnswered = await isConfirmed(
      question.then(typed => {
        title = typed.trim()
      }),
    )
    return isAnswered && title ? title : undefined
  }

  async function add(
    parent: string | undefined,
    place: NodeOffset | undefined,
  ): Promise<{ id: string; entry: ListEntry } | undefined> {
    const title = await askForTitle()
    if (title === undefined) return undefined
    return create(parent, await makeValues(title), place)
  }

  async function waitFor(isThere: () => unknown): Promise<void> {
    const began = performance.now()
    while (!isThere() && !scope.isEnded && performance.now() - began < maxWaitMs)
      await new Promise(requestAnimationFrame)
  }
  const cardOf = ({ uuid }: ListEntry) => {
    const canvas = surface.getElement()
    return canvas && findCard(canvas, uuid)
  }

  async function rename(id: string, { listId, uuid }: ListEntry, title: string): Promise<void> {
    const listEntry = peek(scene.nodes$).get(id)?.entry
    const values = collection.getListEntryUpdateOrCreateParams({
      text: title,
      list: peek(list$),
      listElements: peek(listElements$),
      listEntry,
    })
    const undoAs = { step: uuid, action: 'CREATE_LIST_ENTRY' as const }
    await store.dispatch(store.entry({ listId, uuid }).update(values), { undoAs })
  }

  /** All that was typed ahead is in the editor, with the caret behind it. Where none can open, it is the title. */
  async function editTitle(id: string, entry: ListEntry): Promise<void> {
    const typed = await typing.release()
    const canvas = surface.getElement()
    if (!tavrikIsOnMobile && canvas && !scope.isEnded) editTitleOfCard(canvas, entry.uuid, { isNew: true })
    const edit = inlineEditOf(cardOf(entry)?.querySelector('[tavrik-inline-edit]'))
    if (edit?.getInputElement()) {
      if (typed) edit.setValue(typed)
      edit.focus()
    } else if (typed.trim()) await rename(id, entry, typed.trim())
  }

  const parentOf = (id: string) => peek(scene.nodes$).get(id)?.path.at(-1)
  async function run(from: string | undefined, first: EndKey | 'Root', at?: NodeOffset): Promise<void> {
    let [id, key, place] = [from, first, at]
    // Asked for before the map was drawn: until then its list holds what is typed.
    if (!surface.getElement()) await waitFor(surface.getElement)
    typing.hold()
    try {
      for (;;) {
        if (key === 'Tab' || key === 'Sibling' || key === 'Root') {
          const made = await add(
            key === 'Tab' ? id : key === 'Sibling' && id !== undefined ? parentOf(id) : undefined,
            place,
          )
          place = undefined
          if (!made) break
          id = made.id
          const letGo = scene.hold(made.id)
          // On phones a selection takes the place of the tools.
          if (!tavrikIsOnMobile && !scope.isEnded) selection.select([made.entry.uuid])
          await waitFor(() => cardOf(made.entry))
          const spot = scene.boxOf(made.id)
          if (spot) void surface.glideTo({ x: spot.x + spot.width / 2, y: spot.y + spot.height / 2 }, 200)
          const kept = typing.takeKey()
          if (!kept) await editTitle(made.id, made.entry)
          letGo()
          if (!kept) return
          if (kept.typed.trim() && kept.key !== 'Escape') await rename(made.id, made.entry, kept.typed.trim())
          key = kept.key
          continue
        }
        // The editor closes once its title is saved.
        await waitFor(() => !surface.getElement()?.querySelector('.tavrik-inline-edit-in-progress'))
        await delay(0)
        const kept = typing.takeKey()
        if (!kept) break
        key = kept.key
      }
    } catch (error) {
      await typing.release()
      throw error
    }
    await typing.release()
  }

  /** One at a time: what is pressed meanwhile is kept, in its order. */
  function start(from: string | undefined, key: EndKey | 'Root', place?: NodeOffset): void {
    if (isGrowing || (key !== 'Enter' && !peek(rights.canCreate$))) return
    isGrowing = true
    // The store says what has failed.
    const growing = run(from, key, place).finally(() => {
      isGrowing = false
    })
    carryOut(growing)
  }
  return { start }
}
