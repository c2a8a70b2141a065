/**
 * One outline: a page or block with everything below it, and the field that writes in it.
 *
 * Always true: each step is shown before the key that took it has ended, is one transaction and one undo, and follows
 * the text that was written before it, which is a change of its own.
 */
import { allIdOf, batch, type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { type RowSource, rowsOf, whenComposed } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { getElementKey } from '#shared/notebook/fields'
import { depthOf, isPage } from '#shared/notebook/outline'
import { matchPartialPageNameForAutocomplete, matchPartialTaskNameForAutocomplete } from '#shared/notebook/references'
import { showTaskTitles } from '#shared/notebook/save-text'
import { toPageTitle } from '#shared/notebook/titles'
import { followTakenBackFiles } from './editor/taken-back-files'
import { makeWritingField } from './editor/writing'
import { shareNotes } from './notes/notes'
import { childrenOf, hasChildren, walkBelow } from './notes/tree'
import { makeRowCache, type OutlineRow } from './rows'
import type { Focus, OutlineStep, StepContext } from './steps/actions'
import { type EditedBlock, makeSteps, type VisibleBlocks } from './steps/blocks'

export interface OutlineInputs {
  list: List
  rootEntryUuid$: Observable<string>
  collapsedEntryUuids$: ObservableValue<ReadonlySet<string>>
}
export type OutlineController = ReturnType<typeof makeOutlineController>

/** In milliseconds. */
const noticeTime = 5000

export function makeOutlineController(scope: Scope, { list, rootEntryUuid$, collapsedEntryUuids$ }: OutlineInputs) {
  const entries = scope.service('QuillbrookEntriesService')
  const toasts = scope.service('ToastService')
  const urls = scope.service('TavrikUrlService')
  const selected = scope.service('CollectionServiceSelectedEntries')
  const { permissions$ } = scope.service('QuillbrookCurrentNotebookService')
  const notes = shareNotes(scope, list)
  const listId = notes.listId

  const context: StepContext = {
    notes,
    canArchive: () => peek(permissions$).notesList.deprecateListEntries,
    findTaskTitle: uuid => entries.findTaskTitle(uuid),
    get taskList() {
      const id = peek(entries.taskList$)?.id
      const title = peek(entries.taskListElements$).find(({ isPrimary }) => isPrimary)
      return id !== undefined && title ? { id, titleKey: getElementKey(title, 'text') } : undefined
    },
  }
  const steps = () => makeSteps(context)
  const formats = scope.service('FormatService')
  const textOf = (entry: ListEntry | undefined) => entry?.[notes.keys.text] ?? ''
  /** As it is written: behind each task stands its title, and places in the text count that. */
  const writtenTextOf = (entry: ListEntry | undefined) => showTaskTitles(textOf(entry), context.findTaskTitle)

  const canEdit$ = scope.ComputedObservableValue(() => {
    const { access, updateListEntries } = permissions$.getValue().notesList
    return access !== undefined && updateListEntries
  })
  const root$ = scope.ComputedObservableValue(() => {
    notes.version$.getValue()
    return notes.get(rootEntryUuid$.getValue())
  })

  // ---- What is open
  const isEntryCollapsed = (uuid: string) => peek(collapsedEntryUuids$).has(uuid)
  function setCollapsed(uuids: readonly string[], isCollapsed: boolean): void {
    const next = new Set(peek(collapsedEntryUuids$))
    const { size } = next
    for (const uuid of uuids) {
      if (isCollapsed) next.add(uuid)
      else next.delete(uuid)
    }
    if (next.size !== size) collapsedEntryUuids$.setValue(next)
  }
  const openCollapsedEntry = (uuid: string) => setCollapsed([uuid], false)
  const collapseEntry = (uuid: string) => setCollapsed([uuid], true)

  // ---- Writing
  let isStepping = false
  /** Where the caret goes when an undo takes its block away: to the nearest of these that is still there. */
  let above: readonly ListEntry[] = []

  const takenBackFiles = followTakenBackFiles(scope, notes)
  const writing = makeWritingField(scope, {
    canWrite: () => peek(canEdit$),
    getText(uuid) {
      const entry = notes.get(uuid)
      return entry && writtenTextOf(entry)
    },
    save,
    getFinishedText({ text: written, end: caretPosition }) {
      const caret = { text: written, caretPosition }
      const match = matchPartialPageNameForAutocomplete(caret) ?? matchPartialTaskNameForAutocomplete(caret)
      return match ? written.slice(0, match.fullMatchStart) + written.slice(match.fullMatchEnd) : written
    },
    onLost(lost) {
      if (lost.trim()) return offerLostText(lost)
      const next = above.flatMap(({ uuid }) => notes.get(uuid) ?? [])[0]
      if (next) focus({ uuid: next.uuid, caret: writtenTextOf(next).length })
    },
    onLeave: uuid => takenBackFiles.end(uuid, visibleBlocks()),
    onFocus(uuid) {
      takenBackFiles.begin(uuid)
      selected.resetSelection({ listId })
    },
  })

  function save(uuid: string, written: string): boolean {
    const entry = notes.get(uuid)
    if (!entry) return true
    let title = written
    if (isPage(entry, notes.keys)) {
      title = toPageTitle(written)
      if (!title && textOf(entry)) return true
      title ||= [text('UNTITLED_PAGE'), entry.id].filter(Boolean).join(' ')
      if (steps().isTitleTaken(entry, title)) {
        toasts.create({
          type: 'warning',
          message: text('DUPLICATE_PAGE_NAME', { pageName: title }),
          showOkayButton: true,
          timeout: noticeTime,
        })
        return false
      }
    }
    carryOut(steps().write(uuid, title))
    return true
  }
  function offerLostText(lost: string): void {
    toasts.error(text('OUTLINE.BLOCK_GONE'), {
      message: text('OUTLINE.BLOCK_GONE_TEXT', { text: lost }),
      action: {
        title: text('OUTLINE.KEEP_TEXT'),
        onPress() {
          const root = peek(root$)
          const step = root && steps().append(root)
          if (step?.focus && carryOut(step)) carryOut(steps().write(step.focus.uuid, lost))
        },
      },
    })
  }

  /** The shell says what the store refuses. */
  function carryOut(step: OutlineStep | undefined): boolean {
    if (!step) return false
    isStepping = true
    void notes.carryOut(step.actions, step).catch(() => {})
    isStepping = false
    return true
  }
  function focus({ uuid, caret }: Focus): void {
    if (peek(writing.focused$) === uuid) writing.settle(uuid, caret)
    else writing.open(uuid, caret)
    showRow(uuid)
  }

  const shown = (): VisibleBlocks | undefined => {
    const root = peek(root$)
    return root && { root, visible: walkBelow(notes, root, isEntryCollapsed).map(({ entry }) => entry) }
  }
  type MakeStep = (shown: VisibleBlocks, written: EditedBlock) => OutlineStep | undefined
  /** What was written comes first, as a change of its own. */
  function take(makeStep: MakeStep): boolean {
    if (!peek(canEdit$) || !writing.commit()) return false
    const now = shown()
    const uuid = peek(writing.focused$)
    const { text: written, end } = writing.read()
    const step = now && makeStep(now, { uuid: uuid ?? '', text: written, caret: end })
    if (!step) return false
    batch(() => {
      if (step.open) setCollapsed(step.open, false)
      carryOut(step)
      if (step.focus) {
        writing.abandon()
        focus(step.focus)
      } else if (uuid !== null) writing.follow()
    })
    // Only now the rows have it, when it is new.
    if (step.focus) showRow(step.focus.uuid)
    return true
  }
  scope.own(notes.version$.onChange(() => !isStepping && writing.follow()))

  /** Words first, then steps. Whoever presses it again and again goes back one by one. */
  function revert(way: 'undo' | 'redo'): void {
    if (writing.revert(way)) return
    above = findAbove()
    // It fails where there is nothing left to take back.
    void notes.revert(way).catch(() => {})
  }
  scope.own(
    writing.writing$.onChange(({ text: now }, before) => {
      if (now === before?.text) return
      above = []
      takenBackFiles.note(now)
    }),
  )
  function findAbove(): readonly ListEntry[] {
    const now = shown()
    const place = now?.visible.findIndex(({ uuid }) => uuid === peek(writing.focused$)) ?? -1
    return now ? [now.root, ...now.visible.slice(0, Math.max(0, place))].reverse() : []
  }

  // ---- Rows
  const arrange = makeRowCache()
  const rows$ = ObservableValue<RowSource<OutlineRow>>(rowsOf<OutlineRow, 'key'>([], 'key'))
  let rows: OutlineRow[] = []
  scope.createEffect(() => {
    notes.version$.getValue()
    const collapsed = collapsedEntryUuids$.getValue()
    const root = notes.get(rootEntryUuid$.getValue())
    const written = writing.focused$.getValue()
    const selectedUuids = new Set(selected.getSelectedListEntryUuids({ listId }))
    const next = arrange({
      notes,
      root,
      written,
      isCollapsed: uuid => collapsed.has(uuid),
      isSelected: uuid => selectedUuids.has(uuid),
    })
    const isSame = next.length === rows.length && next.every((row, index) => row === rows[index])
    rows = next
    if (!isSame) rows$.setValue(rowsOf(next, 'key'))
  })
  let showRow: (uuid: string) => void = () => {}

  /** Whoever opens a page that has nothing yet begins with its title. */
  scope.own(
    root$.stream((root, before) => {
      if (!root || root.uuid === before?.uuid || peek(writing.focused$) !== null) return
      const isNew = isPage(root, notes.keys) && !textOf(root) && !hasChildren(notes, root)
      if (isNew) scope.after(0, () => whenComposed(() => peek(root$)?.uuid === root.uuid && beginWriting(root.uuid)))
    }),
  )
  /** With all that was typed since the page was asked for: its title, and its first blocks. */
  function beginWriting(uuid: string): void {
    if (!writing.open(uuid)) return
    let isNewLine = false
    for (const { typed, key, shiftKey } of scope.service('QuillbrookTypingAheadService').take()) {
      for (const [index, line] of typed.split('\n').entries()) {
        // A title that is taken stays open, and keeps what came after it.
        const isJoined = (isNewLine || index > 0) && !take((now, written) => steps().split(now, written))
        isNewLine = false
        const { text: before } = writing.read()
        const now = isJoined ? `${before} ${line}` : before + line
        if (line) writing.edit({ text: now, start: now.length, end: now.length })
      }
      isNewLine = key === 'Enter'
      if (key === 'Tab') take(({ root }, written) => steps().changeDepth(root, written.uuid, shiftKey ? -1 : 1))
    }
  }

  function startInlineEditForBlock({
    listEntryUuid,
    caretPosition,
  }: {
    listEntryUuid: string
    caretPosition?: number
  }) {
    const isOpen = writing.open(listEntryUuid, caretPosition)
    if (isOpen) showRow(listEntryUuid)
    return isOpen
  }
  const visibleBlocks = () => shown()?.visible ?? []

  return {
    list,
    listId,
    notes,
    context,
    steps,
    take,
    carryOut,
    revert,
    writing,
    canEdit$,
    root$,
    rows$,
    selected,
    isEntryCollapsed,
    openCollapsedEntry,
    collapseEntry,
    setCollapsed,
    startInlineEditForBlock,
    visibleBlocks,
    textOf,
    writtenTextOf,
    shown,
    /** For whoever scrolls the rows. */
    followFocus(show: (uuid: string) => void): void {
      showRow = show
    },
    openListEntry(entry: ListEntry, event?: MouseEvent | KeyboardEvent): void {
      writing.commit()
      if (event?.shiftKey && event instanceof MouseEvent) {
        scope.service('QuillbrookDockedSidebarService').addEntryToSidebar(entry.uuid)
        return
      }
      void notes.whenSent().then(() =>
        urls.goToEntryState({
          listShortId: allIdOf(list),
          entryAllId: allIdOf(notes.get(entry.uuid) ?? entry),
          entryName: entry.displayString ?? undefined,
        }),
      )
    },
    createNewBlock: () => take(({ root }) => steps().append(root)),
    /** Below the last block: in it where it is empty, else in a new one. */
    writeAtEnd(): void {
      const root = peek(root$)
      const last = root && childrenOf(notes, root).at(-1)
      if (last && !textOf(last) && !hasChildren(notes, last)) startInlineEditForBlock({ listEntryUuid: last.uuid })
      else take(({ root: now }) => steps().append(now))
    },
    /** Who changed it last, and what waits there. Nothing for whoever only reads. */
    tooltipOf(entry: ListEntry): string | undefined {
      if (permissions$.getValue().notesList.access === undefined) return undefined
      const { uuid, updated_at, updated_by_displayname, comment_count = 0 } = entry
      const notifications = entries.notificationCountPerEntryIncludingDescendents$.getValue().get(uuid) ?? 0
      const tasks = entries.openTasksCountPerConnectedEntryIncludingDescendents$.getValue().get(uuid) ?? 0
      return [
        updated_by_displayname,
        updated_at && formats.dateLocaleHumanized(updated_at),
        notifications > 0 && text('NOTIFICATION_COUNT', { count: notifications }),
        comment_count > 0 && text('COMMENT_COUNT', { count: comment_count }),
        tasks > 0 && text('OPEN_TASK_COUNT', { count: tasks }),
      ]
        .filter(Boolean)
        .join('\n')
    },
    isIndentationRightDisabled(uuid: string | null): boolean {
      const blocks = visibleBlocks()
      const place = blocks.findIndex(each => each.uuid === uuid)
      const entry = blocks[place]
      const before = blocks[place - 1]
      return !entry || !before || depthOf(entry, notes.keys) > depthOf(before, notes.keys)
    },
    /** For controls on the screen: the caret stays where it is in the line. */
    goUpOrDown(uuid: string, direction: 'up' | 'down'): void {
      const blocks = visibleBlocks()
      const place = blocks.findIndex(each => each.uuid === uuid)
      const target = place < 0 ? undefined : blocks[place + (direction === 'up' ? -1 : 1)]
      if (!target) return
      const { text: written, end } = writing.read()
      const { length } = writtenTextOf(target)
      const caretPosition = end >= written.length ? length : Math.min(end, length)
      startInlineEditForBlock({ listEntryUuid: target.uuid, caretPosition })
    },
    /** Of a depth line: its children that have some themselves are closed, or opened where all are closed. */
    collapseChildrenForListEntry(uuid: string): void {
      const entry = notes.get(uuid)
      const parents = entry ? childrenOf(notes, entry).filter(child => hasChildren(notes, child)) : []
      const areAllCollapsed = parents.every(child => isEntryCollapsed(child.uuid))
      setCollapsed(
        parents.map(child => child.uuid),
        !areAllCollapsed,
      )
    },
    toggleCollapsed: (uuid: string) => setCollapsed([uuid], !isEntryCollapsed(uuid)),
    findAncestorAtLevel(entry: ListEntry, level: number): ListEntry | undefined {
      const root = peek(root$)
      const line = [...(entry[notes.keys.parents] ?? []), entry.uuid]
      return root && notes.get(line[depthOf(root, notes.keys) + level])
    },
  }
}
