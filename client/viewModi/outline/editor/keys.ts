/**
 * What the keys do while a block is written. The first row that fits a key decides; where its step can't be taken, the
 * key does nothing, or what it always does in a text.
 */
import { peek } from '#client/core'
import type { ListEntry } from '#contract/entries'
import {
  isUUID,
  matchPartialBlockNameForAutocomplete,
  matchPartialPageNameForAutocomplete,
  matchPartialTaskNameForAutocomplete,
} from '#shared/notebook/references'
import { hasChildren } from '../notes/tree'
import type { OutlineController } from '../outline-controller'
import { findCaretLines } from './caret-lines'
import { editBrackets, replaceRange, wrapSelection } from './text-edits'

interface KeyPress {
  event: KeyboardEvent
  uuid: string
  isCommand: boolean
}
interface KeyRule {
  fits(press: KeyPress): boolean
  /** False: the browser does what it always does. */
  run(press: KeyPress): boolean
}

export interface KeySurroundings {
  /** The text as it is painted, below the field. */
  findPaintedText(): Element | undefined
  /** Whether Enter alone begins a new block. The other way to press it breaks the line. */
  createsBlockOnEnter(): boolean
  selectAllBlocks(): void
  /** Where nobody writes any more. */
  focusBlock(uuid: string): void
  /** The text changed without an event of the field: what is offered for it has to follow before the next key. */
  onEdited(): void
}

export function makeKeys(outline: OutlineController, surroundings: KeySurroundings) {
  const { writing, notes, steps, take } = outline
  const root = () => peek(outline.root$) as ListEntry
  const lines = () => findCaretLines(surroundings.findPaintedText(), writing.read().end)
  const hasSelection = () => writing.read().start !== writing.read().end

  const neighbourOf = (uuid: string, way: 1 | -1): ListEntry | undefined => {
    const blocks = outline.visibleBlocks()
    if (uuid === root().uuid) return way > 0 ? blocks[0] : undefined
    const place = blocks.findIndex(each => each.uuid === uuid)
    return place < 0 ? undefined : (blocks[place + way] ?? (way < 0 && place === 0 ? root() : undefined))
  }
  function go(uuid: string, way: 1 | -1): boolean {
    const { isFirst, isLast, hasOneLine } = lines()
    if (way > 0 ? !isLast : !isFirst) return false
    const target = neighbourOf(uuid, way)
    if (!target) return true
    const { text, end } = writing.read()
    const { length } = outline.writtenTextOf(target)
    const isAtEnd = end >= text.length
    const caret =
      way > 0 ? (hasOneLine ? Math.min(end, length) : 0) : hasOneLine && !isAtEnd ? Math.min(end, length) : length
    outline.startInlineEditForBlock({ listEntryUuid: target.uuid, caretPosition: caret })
    return true
  }
  function move(uuid: string, way: 1 | -1): boolean {
    const entry = notes.get(uuid)
    if (uuid === root().uuid || !entry) return true
    if (hasChildren(notes, entry)) outline.collapseEntry(uuid)
    take(shown => steps().move(shown, uuid, way))
    return true
  }
  const wrap = (mark: string) => () => {
    writing.edit(wrapSelection(writing.read(), mark))
    return true
  }
  const isLetter = (letter: string) => (press: KeyPress) =>
    press.isCommand && !press.event.altKey && press.event.key.toLowerCase() === letter
  const isArrow = (key: 'ArrowDown' | 'ArrowUp') => (press: KeyPress) => press.event.key === key

  /** With Ctrl and Alt it opens or closes, with Alt it moves the block. Alone it leads to the next one. */
  const arrow = (key: 'ArrowDown' | 'ArrowUp', way: 1 | -1): KeyRule => ({
    fits: isArrow(key),
    run({ event, uuid, isCommand }) {
      if (event.shiftKey || (isCommand && !event.altKey)) return false
      if (isCommand) outline.setCollapsed([uuid], way < 0)
      else if (event.altKey) move(uuid, way)
      else return go(uuid, way)
      return true
    },
  })

  /**
   * The brackets behind a reference come by themselves. One that leads somewhere stays whole; of one that is still being
   * typed only that stays which was typed: its name would become a page.
   */
  function leaveReference(): void {
    const { text, end: caretPosition } = writing.read()
    const caret = { text, caretPosition }
    const page = matchPartialPageNameForAutocomplete(caret)
    const match = page ?? matchPartialBlockNameForAutocomplete(caret) ?? matchPartialTaskNameForAutocomplete(caret)
    if (!match?.afterQuery) return
    const { query, queryStart, afterQuery, fullMatchEnd } = match
    const nameEnd = queryStart + query.length
    const isClosed = text.slice(nameEnd, fullMatchEnd) === afterQuery
    if (!isClosed) return
    if (page ? notes.findPageByTitle(query) : isUUID(query))
      writing.edit({ text, start: fullMatchEnd, end: fullMatchEnd })
    else writing.edit(replaceRange(writing.read(), nameEnd, fullMatchEnd, ''))
  }
  function split(): void {
    if (!hasSelection()) leaveReference()
    take((shown, written) => steps().split(shown, written))
  }
  let isLineBreak = false

  const rules: readonly KeyRule[] = [
    {
      fits: ({ event }) => event.key === 'Enter',
      run({ event, uuid }) {
        // A title has one line.
        isLineBreak = uuid !== root().uuid && event.shiftKey === surroundings.createsBlockOnEnter()
        if (!isLineBreak) split()
        return !isLineBreak
      },
    },
    {
      fits: ({ event, isCommand }) => event.key === 'Tab' && !isCommand && !event.altKey,
      run({ event }) {
        take(({ root: now }, written) => steps().changeDepth(now, written.uuid, event.shiftKey ? -1 : 1))
        return true
      },
    },
    arrow('ArrowDown', 1),
    arrow('ArrowUp', -1),
    {
      fits: ({ event }) => event.key === 'Backspace' && writing.read().end === 0 && !hasSelection(),
      run() {
        take((shown, written) => steps().joinWithAbove(shown, written))
        return true
      },
    },
    {
      fits: ({ event }) =>
        event.key === 'Delete' && !hasSelection() && writing.read().end === writing.read().text.length,
      run() {
        take((shown, written) => steps().joinWithBelow(shown, written))
        return true
      },
    },
    {
      fits: ({ event, isCommand }) => isCommand && event.shiftKey && ['.', '>', ':', 'o', 'O'].includes(event.key),
      run({ event, uuid }) {
        const entry = notes.get(uuid)
        if (entry) outline.openListEntry(entry, event)
        return true
      },
    },
    {
      fits: ({ event, isCommand }) => isCommand && event.shiftKey && [',', '<', ';'].includes(event.key),
      run({ event }) {
        const parent = notes.get(root()[notes.keys.parents]?.at(-1))
        if (parent) outline.openListEntry(parent, event)
        return true
      },
    },
    { fits: press => isLetter('b')(press) && !press.event.shiftKey, run: wrap('**') },
    { fits: press => isLetter('i')(press) && !press.event.shiftKey, run: wrap('_') },
    { fits: press => isLetter('u')(press) && !press.event.shiftKey, run: wrap('++') },
    { fits: press => isLetter('x')(press) && press.event.shiftKey, run: wrap('~~') },
    {
      fits: isLetter('z'),
      run({ event }) {
        outline.revert(event.shiftKey ? 'redo' : 'undo')
        return true
      },
    },
    {
      fits: isLetter('y'),
      run() {
        outline.revert('redo')
        return true
      },
    },
    {
      fits: isLetter('a'),
      run() {
        const { text, start, end } = writing.read()
        if (end - start < text.length) return false
        surroundings.selectAllBlocks()
        return true
      },
    },
    {
      fits: ({ event }) => event.key === 'Escape',
      run({ uuid }) {
        writing.close()
        surroundings.focusBlock(uuid)
        return true
      },
    },
  ]

  function press(event: KeyboardEvent): void {
    const uuid = peek(writing.focused$)
    if (uuid === null || event.defaultPrevented || event.isComposing || event.keyCode === 229) return
    const isCommand = event.ctrlKey || event.metaKey
    const press = { event, uuid, isCommand }
    // Where brackets need AltGr, browsers tell of Ctrl and Alt.
    const edited = isCommand && !event.altKey ? undefined : editBrackets(writing.read(), event.key)
    if (edited) {
      writing.edit(edited)
      surroundings.onEdited()
    }
    if (edited || rules.find(rule => rule.fits(press))?.run(press)) {
      event.preventDefault()
      event.stopPropagation()
    }
  }
  return {
    press,
    /** Keyboards on a screen don't name all of their keys, but they say what they are about to do. */
    beforeInput(event: InputEvent): void {
      const isEnter = event.inputType === 'insertLineBreak' || event.inputType === 'insertParagraph'
      if (!isEnter || event.isComposing) return
      if (!isLineBreak && surroundings.createsBlockOnEnter()) {
        event.preventDefault()
        split()
      }
      isLineBreak = false
    },
  }
}
