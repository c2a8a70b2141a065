/**
 * The one field in which blocks are written. It moves from row to row and keeps the focus, so a key that comes between
 * two blocks is never lost, nor is what an input method composes.
 *
 * Always true: what stands in the field is saved when the field leaves its block, or the user is asked. Saving takes
 * nothing that others have written into the same block meanwhile, unless both changed the same words.
 */
import { moveInto, type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { joinTexts, keepBothTexts } from '#shared/text/join-texts'
import { makeTextHistory, type TypedText } from './text-history'

export interface WritingHost {
  canWrite(): boolean
  /** The text of a block as it is written. Undefined when it is gone. */
  getText(uuid: string): string | undefined
  /** False: it was not taken, and the user knows why. */
  save(uuid: string, text: string): boolean
  /** The text without a name that is still being typed: saved now, that would make a page. */
  getFinishedText(writing: TypedText): string
  /** The block went while somebody was there. `text`: what they had changed and not saved. */
  onLost(text: string): void
  /** The field leaves the blocks. */
  onLeave(uuid: string): void
  onFocus(uuid: string): void
}

export function makeWritingField(scope: Scope, host: WritingHost) {
  const events = scope.service('TavrikGlobalEventService')
  const field = document.createElement('textarea')
  field.className = 'tavrik-outline__field'
  field.rows = 1
  field.dir = 'auto'
  // Each block leads to it. While none is written it is out of sight.
  field.tabIndex = -1
  const focused$ = ObservableValue<string | null>(null)
  /** Also tells of a new selection. */
  const writing$ = ObservableValue<TypedText>({ text: '', start: 0, end: 0 })
  const history = makeTextHistory()
  /** As it was shown when the writing began, or was saved last. */
  let began = ''
  let parking: HTMLElement | undefined
  let isMoving = false
  let isKeptOpen = false
  let isComposing = false

  const read = (): TypedText => ({ text: field.value, start: field.selectionStart, end: field.selectionEnd })
  const isChanged = () => peek(focused$) !== null && field.value !== began
  function follow(): void {
    const writing = read()
    const { text, start, end } = peek(writing$)
    if (writing.text !== text || writing.start !== start || writing.end !== end) writing$.setValue(writing)
  }
  function put({ text, start, end }: TypedText): void {
    if (field.value !== text) field.value = text
    field.setSelectionRange(start, end)
    follow()
  }

  /** Saves what was written; the field stays where it is. False: it could not be saved, and is still there. */
  function commit(text = field.value): boolean {
    const uuid = peek(focused$)
    if (uuid === null || text === began) return true
    const stored = host.getText(uuid)
    if (stored === undefined) return true
    const joined = keepBothTexts(began, stored, text)
    if (!host.save(uuid, joined)) return false
    const { start, end } = read()
    began = host.getText(uuid) ?? joined
    put({ text: began, start: Math.min(start, began.length), end: Math.min(end, began.length) })
    history.begin(read())
    return true
  }

  function open(uuid: string, caret?: number): boolean {
    if (!host.canWrite()) return false
    if (peek(focused$) === uuid) {
      field.focus({ preventScroll: true })
      return true
    }
    const text = host.getText(uuid)
    if (text === undefined) return false
    leave()
    const place = Math.min(caret ?? text.length, text.length)
    began = text
    focused$.setValue(uuid)
    put({ text, start: place, end: place })
    history.begin(read())
    field.focus({ preventScroll: true })
    // Some browsers put the caret at an end when the field gets the focus.
    field.setSelectionRange(place, place)
    host.onFocus(uuid)
    return true
  }
  function leave(): void {
    const uuid = peek(focused$)
    if (uuid === null) return
    // White space around a text that nobody touched is no change.
    if (isChanged()) commit(field.value.trim() === began.trim() ? began : field.value.trim())
    host.onLeave(uuid)
  }
  function close(): void {
    if (peek(focused$) === null) return
    leave()
    focused$.setValue(null)
    isKeptOpen = false
    if (document.activeElement === field) field.blur()
  }

  scope.listen(field, 'input', event => {
    isComposing = (event as InputEvent).isComposing
    if (!isComposing) history.note(read())
    follow()
  })
  scope.listen(field, 'compositionend', () => {
    isComposing = false
    history.note(read())
  })
  scope.listen(document, 'selectionchange', () => document.activeElement === field && follow())
  scope.listen(field, 'select', follow)
  scope.listen(field, 'blur', () => {
    if (isMoving || isKeptOpen) return
    // People who go to another window come back to the same caret.
    if (document.activeElement === field) saveInPassing()
    else close()
  })
  /** Phones end pages in the background without a word. */
  const saveInPassing = () => {
    if (isComposing) return
    const finished = host.getFinishedText(read())
    if (finished === field.value) commit()
    else saveBehind(finished)
  }
  /** The field keeps what it has, and saves it when it is left. */
  function saveBehind(text: string): void {
    const uuid = peek(focused$)
    const stored = uuid === null ? undefined : host.getText(uuid)
    if (uuid === null || stored === undefined || text === began) return
    const joined = keepBothTexts(began, stored, text)
    if (host.save(uuid, joined)) began = host.getText(uuid) ?? joined
  }
  scope.listen(document, 'visibilitychange', () => document.hidden && saveInPassing())
  scope.own(events.confirmUnsavedChangesBeforeUnload(isChanged))
  scope.own(() => {
    leave()
    field.remove()
  })

  const move = (place: HTMLElement) => {
    isMoving = true
    const hadFocus = document.activeElement === field
    moveInto(place, field)
    if (hadFocus && document.activeElement !== field) field.focus({ preventScroll: true })
    isMoving = false
  }

  return {
    field,
    focused$: focused$.readOnly() as Observable<string | null>,
    writing$: writing$.readOnly() as Observable<TypedText>,
    read,
    isChanged,
    isComposing: () => isComposing,
    open,
    close,
    commit,
    /** As if it had been typed. */
    edit(writing: TypedText | undefined): void {
      if (!writing) return
      put(writing)
      history.note(read())
    },
    /** Of what was typed since the last step. False: there is nothing left of it. */
    revert(way: 'undo' | 'redo'): boolean {
      const writing = history[way]()
      if (writing) put(writing)
      return writing !== undefined
    },
    /** The block has this text now, and no change of it is left to save. */
    settle(uuid: string, caret: number): void {
      const text = host.getText(uuid)
      if (peek(focused$) !== uuid || text === undefined) return
      began = text
      put({ text, start: Math.min(caret, text.length), end: Math.min(caret, text.length) })
      history.begin(read())
    },
    /** For a block that goes with the next step: nothing of the field is saved there. */
    abandon(): void {
      began = field.value
    },
    /** After changes that may come from elsewhere. */
    follow(): void {
      const uuid = peek(focused$)
      if (uuid === null || isComposing) return
      const stored = host.getText(uuid)
      if (stored === began) return
      if (stored === undefined) {
        const text = isChanged() ? field.value : ''
        began = field.value
        host.onLost(text)
        if (peek(focused$) === uuid) close()
        return
      }
      const written = read()
      if (!isChanged()) {
        began = stored
        put({ text: stored, start: written.start, end: written.end })
        history.begin(read())
        return
      }
      const joined = joinTexts(began, stored, written.text)
      if (joined === undefined) return
      const isBefore = joined.slice(0, written.start) !== written.text.slice(0, written.start)
      const shift = isBefore ? joined.length - written.text.length : 0
      began = stored
      put({ text: joined, start: written.start + shift, end: written.end + shift })
    },
    /** While a dialog is open that belongs to the writing. */
    setKeepOpen(isKept: boolean): void {
      isKeptOpen = isKept
      if (!isKept && peek(focused$) !== null) field.focus({ preventScroll: true })
    },
    /** Where the field waits while no row has it. */
    park(element: HTMLElement): Stop {
      parking = element
      if (!field.isConnected) element.append(field)
      return () => {
        parking = undefined
      }
    },
    /** For the place in the row of the block that is written. */
    host(element: HTMLElement): Stop {
      move(element)
      return () => {
        if (parking && element.contains(field)) move(parking)
      }
    },
  }
}
