/**
 * What each key and button makes of the blocks: the actions, and where the caret goes. Decides only. Nothing is an
 * answer, too: the step can't be taken there.
 */
import type { EntryValues, ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { depthOf, isPage } from '#shared/notebook/outline'
import { getSyntaxForTaskReference } from '#shared/notebook/references'
import { hasReferences, planRename, showTaskTitles } from '#shared/notebook/save-text'
import { isSameTitle } from '#shared/notebook/titles'
import { createUUID } from '#shared/utils/random'
import { childrenOf, findEntryAbove, hasChildren, parentOf } from '../notes/tree'
import { makeActions, type OutlineAction, type OutlineStep, type StepContext } from './actions'

/** What is on the screen. */
export interface VisibleBlocks {
  root: ListEntry
  /** Those below the root in their order, without what collapsed blocks hide. */
  visible: readonly ListEntry[]
}
export interface EditedBlock {
  uuid: string
  text: string
  caret: number
}

const indexOf = (entries: readonly ListEntry[], uuid: string) => entries.findIndex(each => each.uuid === uuid)

export function makeSteps(context: StepContext) {
  const { notes } = context
  const { keys } = notes
  const actions = makeActions(context)
  const textOf = (entry: ListEntry) => entry[keys.text] ?? ''
  const depth = (entry: ListEntry) => depthOf(entry, keys)

  const write = (uuid: string, text: string, joined?: ListEntry): OutlineStep | undefined => {
    const entry = notes.get(uuid)
    if (!entry) return undefined
    return isPage(entry, keys)
      ? { actions: writeTitle(entry, text), isDivisible: true }
      : { actions: actions.write(entry, text, joined) }
  }
  const isTitleTaken = (page: ListEntry, title: string): boolean => {
    const other = notes.findPageByTitle(title)
    return other !== undefined && other.uuid !== page.uuid && !isSameTitle(title, textOf(page))
  }
  /** All who refer to the page follow. Its title is no text with references of its own. */
  function writeTitle(page: ListEntry, title: string): OutlineAction[] {
    if (title === textOf(page)) return []
    const referring = (page[keys.mentionedBy] ?? []).flatMap(uuid => notes.get(uuid) ?? [])
    return [
      ...planRename({ page, title }, referring, keys).map(actions.update),
      actions.update({ uuid: page.uuid, values: toValue(keys.text, title) }),
    ]
  }

  /** As the first one below it, in the place of none. */
  function createFirst(parent: ListEntry, text: string): OutlineStep {
    const uuid = createUUID()
    const { values, first } = actions.prepare(text)
    return {
      actions: [...first, actions.createBlock({ parent: parent.uuid, after: null }, uuid, values[0] ?? {})],
      focus: { uuid, caret: 0 },
      open: [parent.uuid],
    }
  }

  /** Enter. The text is stored as it was written before, so that one undo joins it again. */
  function split({ root, visible }: VisibleBlocks, { uuid, text, caret }: EditedBlock): OutlineStep | undefined {
    const entry = notes.get(uuid)
    if (!entry) return undefined
    const before = text.slice(0, caret)
    const after = text.slice(caret)
    if (uuid === root.uuid) {
      const title = isPage(entry, keys) ? before.trim() : before
      // A page keeps its title where none would be left, or that of another one: its references would follow.
      if (isPage(entry, keys) && (!title || isTitleTaken(entry, title))) return createFirst(root, '')
      const child = createFirst(root, after)
      return { ...child, actions: [...(write(uuid, title)?.actions ?? []), ...child.actions] }
    }
    if (!text && depth(entry) > depth(root) + 1) return changeDepth(root, uuid, -1)
    const parent = parentOf(notes, entry)
    if (!parent) return undefined
    const siblings = childrenOf(notes, parent)
    const created = createUUID()
    if (!before) {
      const above = siblings[indexOf(siblings, uuid) - 1]
      const { values } = actions.prepare('')
      const place = { parent: parent.uuid, after: above?.uuid ?? null }
      return { actions: [actions.createBlock(place, created, values[0] ?? {})], focus: { uuid, caret } }
    }
    const isBelow = visible.some(each => parentOf(notes, each)?.uuid === uuid)
    const place = isBelow ? { parent: uuid, after: null } : { parent: parent.uuid, after: uuid }
    const { values, first } = actions.prepareFrom([entry], after)
    return {
      actions: [...actions.write(entry, before), ...first, actions.createBlock(place, created, values[0] ?? {})],
      focus: { uuid: created, caret: 0 },
    }
  }

  const takeAway = (entry: ListEntry) =>
    context.canArchive?.() === false ? actions.write(entry, '') : [actions.archive(entry.uuid)]

  /** Backspace at the start. */
  function joinWithAbove({ root, visible }: VisibleBlocks, { uuid, text }: EditedBlock): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const above = visible[indexOf(visible, uuid) - 1]
    if (!entry || !above || uuid === root.uuid || hasChildren(notes, entry)) return undefined
    const kept = textOf(above)
    return {
      actions: [...(text ? actions.write(above, kept + text, entry) : []), ...takeAway(entry)],
      // Whoever writes there sees the titles of its tasks, too.
      focus: { uuid: above.uuid, caret: showTaskTitles(kept, context.findTaskTitle).length },
    }
  }

  /** Delete at the end. Below the root comes the first block. */
  function joinWithBelow({ visible }: VisibleBlocks, { uuid, text, caret }: EditedBlock): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const below = visible[indexOf(visible, uuid) + 1]
    if (!entry || !below || hasChildren(notes, below)) return undefined
    const joined = text + textOf(below)
    // By its title others refer to a page: that holds no references, and is no other page's.
    if (isPage(entry, keys) && (hasReferences(joined) || isTitleTaken(entry, joined))) return undefined
    return {
      actions: [...(write(uuid, joined, below)?.actions ?? []), ...takeAway(below)],
      focus: { uuid, caret },
    }
  }

  /**
   * One level deeper or less deep. A block never becomes a page, never leaves the root, and goes at most one level
   * deeper than the one above it.
   */
  function changeDepth(root: ListEntry, uuid: string, way: 1 | -1): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const above = entry && findEntryAbove(notes, entry)
    if (!above) return undefined
    const target = depth(entry) + way
    if (target <= depth(root) || target > depth(above) + 1) return undefined
    return { actions: [actions.move(uuid, above.uuid, target)], ...(way > 0 && { open: openTo(above, target) }) }
  }
  /** The new parent: a collapsed one would hide what was just moved there. */
  const openTo = (above: ListEntry, target: number): string[] => {
    const line = [...(above[keys.parents] ?? []), above.uuid]
    return [line[target - 1] ?? above.uuid]
  }

  /** One row up or down, with all that lies below it. */
  function move({ root, visible: all }: VisibleBlocks, uuid: string, way: 1 | -1): OutlineStep | undefined {
    const visible = all.filter(entry => !entry[keys.parents]?.includes(uuid))
    const place = indexOf(visible, uuid)
    if (place < 0) return undefined
    if (way > 0) {
      const anchor = visible[place + 1]
      return anchor && { actions: [actions.move(uuid, anchor.uuid, depth(visible[place + 2] ?? anchor))] }
    }
    const next = visible[place - 1]
    const anchor = visible[place - 2]
    if (!next) return undefined
    return { actions: [actions.move(uuid, (anchor ?? root).uuid, anchor ? depth(next) : depth(root) + 1)] }
  }

  /** A pasted list. An empty block takes the first of them, so nothing that lies below it is lost. */
  function paste(
    root: ListEntry,
    { uuid, text }: EditedBlock,
    lines: readonly { text: string; indentation: number }[],
  ): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const [firstLine] = lines
    if (!entry || !firstLine) return undefined
    const { values, first } = actions.prepare(...lines.map(line => line.text))
    const isRoot = uuid === root.uuid || isPage(entry, keys)
    const base = depth(entry) + (isRoot ? 1 : 0)
    const blocks = lines.map(({ indentation }, index) => ({
      uuid: createUUID(),
      targetDepth: base + indentation,
      values: values[index] ?? {},
    }))
    const last = blocks.at(-1)
    const focus = { uuid: last?.uuid ?? uuid, caret: lines.at(-1)?.text.length ?? 0 }
    if (isRoot)
      return { actions: [...first, actions.createBlocks({ parent: uuid, after: null }, blocks)], focus, open: [uuid] }
    const parent = parentOf(notes, entry)
    if (!parent) return undefined
    const behind = { parent: parent.uuid, after: uuid }
    if (text.trim()) return { actions: [...first, actions.createBlocks(behind, blocks)], focus }

    const [own, ...others] = blocks
    const next = others.findIndex(({ targetDepth }) => targetDepth <= base)
    const below = next < 0 ? others : others.slice(0, next)
    const rest = next < 0 ? [] : others.slice(next)
    return {
      actions: [
        ...first,
        actions.update({ uuid, values: own?.values ?? {} }),
        ...(below.length ? [actions.createBlocks({ parent: uuid, after: null }, below)] : []),
        ...(rest.length ? [actions.createBlocks(behind, rest)] : []),
      ],
      focus: others.length ? focus : { ...focus, uuid },
      open: [uuid],
    }
  }

  /** Blocks that were cut, with all that lies below them and refers to them. An empty block makes room for them. */
  function bringBack(
    root: ListEntry,
    { uuid, text }: EditedBlock,
    cutUuids: readonly string[],
  ): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const last = cutUuids.at(-1)
    if (!entry || !last) return undefined
    const isRoot = uuid === root.uuid || isPage(entry, keys)
    const target = depth(entry) + (isRoot ? 1 : 0)
    const isRoomMade = !isRoot && !text.trim() && !hasChildren(notes, entry)
    return {
      actions: [
        actions.restoreAll(cutUuids),
        // All go behind the same one: the last of them first keeps their order.
        ...cutUuids.toReversed().map(each => actions.move(each, uuid, target)),
        ...(isRoomMade ? takeAway(entry) : []),
      ],
      focus: { uuid: last, caret: Number.POSITIVE_INFINITY },
      ...(isRoot && { open: [uuid] }),
    }
  }

  /** An empty one at the end of what is shown. */
  function append(root: ListEntry): OutlineStep {
    const uuid = createUUID()
    const { values } = actions.prepare('')
    return {
      actions: [actions.createBlock({ parent: root.uuid, after: undefined }, uuid, values[0] ?? {})],
      focus: { uuid, caret: 0 },
      open: [root.uuid],
    }
  }

  /** The page stands where the block refers to it from now on. Nothing while another page has that title. */
  function toPage(uuid: string, title: string): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const parent = entry && parentOf(notes, entry)
    if (!parent || notes.findPageByTitle(title)) return undefined
    const siblings = childrenOf(notes, parent)
    const above = siblings[indexOf(siblings, uuid) - 1]
    const place = { parent: parent.uuid, after: above?.uuid ?? null }
    const reference: EntryValues = {
      ...toValue(keys.text, `[[${title}]]`),
      ...(notes.elements.selfReferencingElement && toValue(keys.mentions, [uuid])),
    }
    const lastPage = (entry[keys.parents] ?? [])[0] ?? null
    // What its text referred to stands in its title by name only.
    const values: EntryValues = {
      ...(textOf(entry) !== title && toValue(keys.text, title)),
      ...(Boolean(entry[keys.mentions]?.length) && toValue(keys.mentions, [])),
      ...(Boolean(entry[keys.tasks]?.length) && toValue(keys.tasks, [])),
    }
    return {
      actions: [
        actions.move(uuid, lastPage, 0),
        ...(Object.keys(values).length ? [actions.update({ uuid, values })] : []),
        actions.createBlock(place, createUUID(), reference),
      ],
    }
  }
  function toTask(uuid: string, title: string): OutlineStep | undefined {
    const entry = notes.get(uuid)
    const { taskList } = context
    if (!entry || !taskList) return undefined
    const task = createUUID()
    const now = new Date().toISOString()
    const payload = { created_at: now, updated_at: now, ...toValue(taskList.titleKey, title) }
    return {
      actions: [
        { action: 'CREATE_LIST_ENTRY', identifiers: { listId: taskList.id, uuid: task }, payload },
        actions.update({
          uuid,
          values: {
            ...toValue(keys.text, getSyntaxForTaskReference(task)),
            ...(notes.elements.taskElement && toValue(keys.tasks, [task])),
            ...(notes.elements.selfReferencingElement && toValue(keys.mentions, [])),
          },
        }),
      ],
    }
  }

  return {
    write,
    split,
    joinWithAbove,
    joinWithBelow,
    changeDepth,
    move,
    paste,
    bringBack,
    append,
    createFirst,
    toPage,
    toTask,
    archive: (uuid: string): OutlineStep => ({ actions: [actions.archive(uuid)] }),
    /** To the end of another page or block. */
    moveBelow(uuid: string, target: ListEntry): OutlineStep | undefined {
      const isInside = target.uuid === uuid || target[keys.parents]?.includes(uuid)
      const last = childrenOf(notes, target).at(-1)
      return isInside ? undefined : { actions: [actions.move(uuid, (last ?? target).uuid, depth(target) + 1)] }
    },
    isTitleTaken,
  }
}
