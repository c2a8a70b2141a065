/**
 * New nodes, one after the other, as fast as people type: a node is asked for, made and drawn, and then its title is
 * open. What was typed meanwhile is in it, or was its whole title already. Enter leads from there to the next node
 * beside it, until nothing is typed.
 * Always true: a new node that gets no title goes again, and the key that ended it is meant for the node before.
 */
import { delay } from 'es-toolkit'
import { carryOut, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { withoutSearch } from '#client/filters'
import type { ListViewContext } from '#client/lists'
import { type CardEvents, editTitleOfCard, findCard } from '#client/lists/card'
import { inlineEditOf, isConfirmed, renewLateKeys } from '#client/ui'
import type { ListEntry, NewEntry } from '#contract/entries'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import type { BegunEntry } from '#shared/entries/begun-entry'
import type { NodeOffset } from '#shared/views/map-nodes'
import type { Scene } from './scene'
import type { Surface } from './surface'
import { type EndKey, makeTypingAhead } from './typing-ahead'

interface GrowthInputs {
  context: ListViewContext
  scene: Scene
  surface: Surface
  /**
   * Makes the entry, with its place on the map, and answers with the id of its node. Its uuid is the undo step: for
   * whoever types it, an entry and its title are one.
   */
  create(
    parent: string | undefined,
    values: NewEntry & BegunEntry,
    place?: NodeOffset,
  ): Promise<{ id: string; entry: ListEntry }>
}

interface NewNode {
  id: string
  entry: ListEntry
  /** The node that it was grown from. */
  from: string | undefined
}

/** In milliseconds: a node that is not drawn by then, however busy the device, gets no editor. */
const maxWaitMs = 10_000

export type Growth = ReturnType<typeof makeGrowth>

export function makeGrowth(scope: Scope, { context, scene, surface, create }: GrowthInputs) {
  const typing = makeTypingAhead(scope)
  const { list$, listElements$, filterTree$, selection, rights } = context
  const store = scope.service('TavrikStore')
  const collection = scope.service('CollectionService')
  const confirms = scope.service('TavrikConfirmService')
  const { getCurrentUserId } = scope.service('AuthenticationService')
  let isGrowing = false
  /** Its first title is being typed. */
  let open: NewNode | undefined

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
    return create(parent, { ...(await makeValues(title)), awaitsTitle: !title }, place)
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

  function scrollTo(id: string): void {
    const box = scene.boxOf(id)
    if (box) void surface.glideTo({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, 200)
  }
  const editOf = (entry: ListEntry) => inlineEditOf(cardOf(entry)?.querySelector('[tavrik-inline-edit]'))

  /** A node that others have used meanwhile stays, and so does one whose title nobody types. */
  async function discardUntitled({ id, entry: { listId, uuid }, from }: NewNode): Promise<void> {
    const title = peek(listElements$).find(({ isPrimary }) => isPrimary)
    if (!title || isEntryValueReadOnlyForElement(title) || peek(scene.nodes$).get(id)?.children.length) return
    const present = await store.entry({ listId, uuid }).load()
    if (present.displayString) return
    const wasSelected = selection.isSelected(uuid)
    await store.discard(uuid)
    if (!wasSelected || scope.isEnded) return
    const before = peek(scene.nodes$).get(from ?? '')
    if (!before) {
      selection.clear()
      return
    }
    selection.select([before.entry.uuid])
    scrollTo(before.id)
  }

  /** Escape, a press elsewhere, or leaving the map or the page ends a first title without a word to the map. */
  function followFirstTitle(canvas: HTMLElement, node: NewNode): void {
    const life = scope.child('first title')
    // Whoever goes on to its other values, or to its menu, wants the node.
    let isPressedInside = false
    const notePress = ({ type, target }: Event) => {
      isPressedInside = type === 'pointerdown' && Boolean(cardOf(node.entry)?.contains(target as Node))
    }
    for (const type of ['pointerdown', 'keydown']) life.listen(document, type, notePress, { capture: true })
    life.listen<CustomEvent<CardEvents['tavrik-badge-edit-status-changed']>>(
      canvas,
      'tavrik-badge-edit-status-changed',
      ({ detail }) => {
        if (!detail.isEditing && detail.entry.uuid === node.entry.uuid) life.end()
      },
    )
    life.own(() => {
      if (open !== node) return
      open = undefined
      // An editor that leaves together with the map saves what it has first.
      if (!isPressedInside) carryOut(delay(0).then(() => discardUntitled(node)))
    })
    // The page is gone before it could ask the store for anything.
    life.listen(window, 'pagehide', () => {
      if (open !== node) return
      const edit = editOf(node.entry)
      if (edit?.getValue()) void edit.end()
      else carryOut(store.discard(node.entry.uuid))
    })
  }

  /** All that was typed ahead is in the editor, with the caret behind it. Where none can open, it is the title. */
  async function editTitle(node: NewNode): Promise<void> {
    const { id, entry } = node
    const typed = await typing.release()
    const canvas = surface.getElement()
    if (!tavrikIsOnMobile && canvas && !scope.isEnded) editTitleOfCard(canvas, entry.uuid, { isNew: true })
    const edit = editOf(entry)
    if (canvas && edit?.getInputElement()) {
      open = node
      followFirstTitle(canvas, node)
      if (typed) edit.setValue(typed)
      edit.focus()
      // An Escape that was pressed while the map was busy with the editor is meant for it.
      renewLateKeys(true)
    } else if (typed.trim()) await rename(id, entry, typed.trim())
    else await discardUntitled(node)
  }

  const parentOf = (id: string) => peek(scene.nodes$).get(id)?.path.at(-1)
  async function run(start: string | undefined, first: EndKey | 'Root', at?: NodeOffset): Promise<void> {
    let [id, key, place] = [start, first, at]
    const ended = open?.id === start ? open : undefined
    const hasTitle = Boolean(ended && editOf(ended.entry)?.getValue())
    if (ended) open = undefined
    // Asked for before the map was drawn: until then its list holds what is typed.
    if (!surface.getElement()) await waitFor(surface.getElement)
    typing.hold()
    /** What a key means that ended the first title of a node. */
    const goOn = async (node: NewNode, endKey: EndKey, isTitled: boolean) => {
      key = isTitled && endKey === 'Enter' ? 'Sibling' : endKey
      if (isTitled) return
      id = node.from
      await discardUntitled(node)
    }
    try {
      if (ended && first !== 'Root') await goOn(ended, first, hasTitle)
      for (;;) {
        if (key === 'Tab' || key === 'Sibling' || key === 'Root') {
          const made = await add(
            key === 'Tab' ? id : key === 'Sibling' && id !== undefined ? parentOf(id) : undefined,
            place,
          )
          place = undefined
          if (!made) break
          const node: NewNode = { ...made, from: id }
          id = made.id
          const letGo = scene.hold(made.id)
          // On phones a selection takes the place of the tools.
          if (!tavrikIsOnMobile && !scope.isEnded) selection.select([made.entry.uuid])
          await waitFor(() => cardOf(made.entry))
          scrollTo(made.id)
          const kept = typing.takeKey()
          if (!kept) await editTitle(node)
          letGo()
          if (!kept) return
          const title = kept.key === 'Escape' ? '' : kept.typed.trim()
          if (title) await rename(made.id, made.entry, title)
          await goOn(node, kept.key, title !== '')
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
