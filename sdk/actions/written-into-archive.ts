/**
 * What was written is saved in entries that somebody has archived or moved meanwhile: they have left the screen, and nobody
 * would look for it there. Of many the user is told once, whichever way they changed them.
 */
import { groupBy, uniq } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { PayloadOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { LostValue, QueuedAction } from '#contract/store'
import { writtenItems } from '#shared/entries/checklists'
import { makeValueWriter } from '#shared/exchange/write-values'
import type { Data } from '../interfaces'
import { findManner } from './describe-change'
import { nameSome } from './name-some'
import { readValues } from './typed-values'

interface WrittenValue {
  entry: ListEntry
  /** As their user knows it. */
  title: string | null | undefined
  value: string
}

function findWritten(data: Data, { action, identifiers, payload: sent, about }: QueuedAction): WrittenValue[] {
  const { listId, uuid } = identifiers as { listId: number; uuid: string }
  const payload = (sent ?? {}) as object
  if (baseOf(payload).undoes || about?.isArchived) return []
  const write = (uuids: readonly unknown[], read: (entry: ListEntry) => string) =>
    uuids.flatMap((each): WrittenValue[] => {
      const entry = data.get('LIST_ENTRY', { listId, uuid: each as string })
      return entry?.deprecated_at ? [{ entry, title: about?.title ?? entry.displayString, value: read(entry) }] : []
    })
  const elements = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {})
  /** As it stands there now. */
  const readFields = (ids: readonly unknown[]) => (entry: ListEntry) =>
    elements
      .filter(({ id }) => ids.includes(id))
      .map((element: ListElement) => makeValueWriter(element, findManner(data))(entry))
      .join('\n')
  switch (action) {
    case 'CREATE_LIST_ENTRY':
    case 'UPDATE_LIST_ENTRY':
      return write([uuid], () => readValues({ about, payload }).join('\n'))
    case 'UPDATE_CHECKLISTS_OF_LIST_ENTRY':
      return write([uuid], () => writtenItems(payload as PayloadOf<typeof action>).join('\n'))
    case 'REORDER_LIST_ENTRY': {
      const { elementIdX, elementIdY } = payload as PayloadOf<typeof action>
      return write([uuid], readFields([elementIdX, elementIdY]))
    }
    case 'BULK_ACTION_LIST_ENTRIES': {
      // None of them was archived for whoever named them.
      const { listEntryUuids, listElementId, selectAll } = payload as PayloadOf<typeof action>
      return selectAll ? [] : write(listEntryUuids, readFields([listElementId]))
    }
    default:
      return []
  }
}

/** `data`: with the server's answer. One for each list into which they have moved. */
export function findWrittenIntoArchive(data: Data, actions: readonly QueuedAction[]): LostValue[] {
  const written = actions.flatMap(action => findWritten(data, action)).filter(({ value }) => value)
  return Object.values(groupBy(written, ({ entry }) => String(entry.movedTo?.listId))).map(ofList => {
    const { listId, uuid, movedTo } = (ofList[0] as WrittenValue).entry
    const titles = uniq(ofList.map(({ title }) => title))
    return {
      field: '',
      entry: nameSome(titles),
      value: uniq(ofList.map(({ value }) => value)).join('\n'),
      place: { listId, uuid },
      ...(movedTo && { movedTo }),
    }
  })
}
