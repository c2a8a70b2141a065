/** The actions of which steps are made. A text never travels without what follows from its references. */
import { mapValues, pickBy } from 'es-toolkit'
import type { ActionName, ActionObject } from '#contract/define'
import type { EntryValues, ListEntry, SeenTexts } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toValue } from '#shared/entries/rules'
import { planTexts } from '#shared/notebook/save-text'
import { isSameTitle } from '#shared/notebook/titles'
import { createUUID } from '#shared/utils/random'
import type { NotesReader } from '../notes/notes'

export interface StepContext {
  notes: NotesReader
  /** Without it a block that is joined with another one stays, and is empty. */
  canArchive?: () => boolean
  /** Undefined for a task that is gone. */
  findTaskTitle(uuid: string): string | undefined
  /** Where tasks get their new titles; nothing while a notebook has no list of tasks. */
  taskList?: { id: number; titleKey: `${string}_text` }
}

/** Any of them, each with what belongs to it. */
export type OutlineAction = { [Name in ActionName]: ActionObject<Name> }[ActionName]

/** Where the caret goes, and in which block. */
export interface Focus {
  uuid: string
  caret: number
}
export interface OutlineStep {
  actions: readonly OutlineAction[]
  /** What the server refuses of them leaves the others alone. */
  isDivisible?: boolean
  focus?: Focus
  /** Blocks that have to be open for the focus to be seen. */
  open?: readonly string[]
}

const treeOf = ({ elements }: NotesReader): ListElement => {
  if (!elements.subentriesElement) throw new Error('A notebook without a tree has no blocks')
  return elements.subentriesElement
}

export function makeActions({ notes, findTaskTitle, taskList }: StepContext) {
  const { listId, keys } = notes
  const connected = toValue(keys.connected, true)
  const now = () => new Date().toISOString()

  /**
   * The values of each text, and what has to be done before they are saved. `from`: the blocks whose text it was. What they
   * named stays with its page, also while that is archived: only a reference that somebody adds makes a page.
   */
  function prepareFrom(
    from: readonly ListEntry[],
    ...texts: readonly string[]
  ): { values: EntryValues[]; first: OutlineAction[] } {
    const named = from.flatMap(entry => entry[`${keys.mentions}_sort`] ?? [])
    const findPageByTitle = (title: string) =>
      notes.findPageByTitle(title) ?? named.find(({ displayString }) => isSameTitle(displayString ?? '', title))
    const { values, newPages, taskTitles } = planTexts(texts, { keys, findPageByTitle, findTaskTitle, createUUID })
    const pages = newPages.map(({ uuid, values: own }) => createPage(uuid, own))
    const tasks = taskTitles.flatMap(({ uuid, title }) =>
      taskList ? [update({ listId: taskList.id, uuid, values: toValue(taskList.titleKey, title) })] : [],
    )
    return { values: values.map(dropMissingFields), first: [...pages, ...tasks] }
  }
  const prepare = (...texts: readonly string[]) => prepareFrom([], ...texts)
  /** Somebody can have archived the fields of references: then the text is saved all the same. */
  const dropMissingFields = (values: EntryValues): EntryValues =>
    pickBy(values, (_, key) => !String(key).startsWith('no-')) as EntryValues

  const createPage = (uuid: string, values: EntryValues): ActionObject<'CREATE_LIST_ENTRY'> => ({
    action: 'CREATE_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: { created_at: now(), updated_at: now(), ...connected, ...values },
  })
  const update = (given: {
    listId?: number
    uuid: string
    values: EntryValues & SeenTexts
  }): ActionObject<'UPDATE_LIST_ENTRY'> => ({
    action: 'UPDATE_LIST_ENTRY',
    identifiers: { listId: given.listId ?? listId, uuid: given.uuid },
    payload: { updated_at: now(), ...given.values },
  })
  const createBlock = (
    { parent, after }: { parent: string; after: string | null | undefined },
    uuid: string,
    values: EntryValues,
  ): ActionObject<'CREATE_SUBENTRY'> => ({
    action: 'CREATE_SUBENTRY',
    identifiers: { listId, uuid: parent },
    payload: {
      subentry: {
        uuid,
        listId,
        created_at: now(),
        updated_at: now(),
        ...connected,
        ...values,
        awaitsTitle: !values[keys.text],
      },
      listElementUuid: treeOf(notes).uuid,
      ...(after !== undefined && { beforeAnchorUuid: after }),
    },
  })

  return {
    prepare,
    prepareFrom,
    createPage,
    update,
    createBlock,
    createBlocks: (
      { parent, after }: { parent: string; after: string | null },
      blocks: readonly { uuid: string; targetDepth: number; values: EntryValues }[],
    ): ActionObject<'CREATE_SUBENTRIES_BULK'> => ({
      action: 'CREATE_SUBENTRIES_BULK',
      identifiers: { listId, uuid: parent },
      payload: {
        subentryWrappers: blocks.map(({ uuid, targetDepth, values }) => ({
          targetDepth,
          entry: { uuid, listId, created_at: now(), updated_at: now(), ...connected, ...values },
        })) as never,
        listElementUuid: treeOf(notes).uuid,
        beforeAnchorUuid: after,
      },
    }),
    move: (uuid: string, anchor: string | null, targetDepth: number): ActionObject<'UPDATE_PATH_OF_LIST_ENTRY'> => ({
      action: 'UPDATE_PATH_OF_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { elementAllId: treeOf(notes).uuid, beforeAnchorAllId: anchor, targetDepth, connected: true },
    }),
    archive: (uuid: string): ActionObject<'DEPRECATE_LIST_ENTRY'> => ({
      action: 'DEPRECATE_LIST_ENTRY',
      identifiers: { listId, uuid },
      payload: { deprecated_at: now() },
    }),
    archiveAll: (listEntryUuids: readonly string[]): ActionObject<'DEPRECATE_LIST_ENTRIES'> => ({
      action: 'DEPRECATE_LIST_ENTRIES',
      identifiers: { listId },
      payload: { listEntryUuids: [...listEntryUuids] },
    }),
    restoreAll: (listEntryUuids: readonly string[]): ActionObject<'RESTORE_LIST_ENTRIES'> => ({
      action: 'RESTORE_LIST_ENTRIES',
      identifiers: { listId },
      payload: { listEntryUuids: [...listEntryUuids] },
    }),
    /** Nothing where the text is stored already. `joined`: the block whose text comes to it. */
    write(entry: ListEntry, text: string, joined?: ListEntry): OutlineAction[] {
      if (text === (entry[keys.text] ?? '')) return []
      const { values, first } = prepareFrom(joined ? [entry, joined] : [entry], text)
      const changed = pickBy(values[0] ?? {}, (value, key) => !isSameValue(value, entry[key as keyof ListEntry]))
      const seen = mapValues(changed, (_, key) => entry[key as keyof ListEntry] ?? null) as EntryValues
      return [...first, update({ uuid: entry.uuid, values: { ...changed, seen } as EntryValues & SeenTexts })]
    },
  }
}

/** No references and none yet are the same. */
const isSameValue = (value: unknown, held: unknown) =>
  value === (held ?? '') || (Array.isArray(value) && String(value) === String(held ?? []))
