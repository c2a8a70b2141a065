/**
 * `EntryMarksService`: tags entries that were only just made. A tag names its entry by a number that the server gives, so
 * each waits until that has come. Without a connection that may be after the page was loaded anew.
 */
import { type Needs, peek } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'

interface EntryMark {
  listId: number
  uuid: string
  tagId: number
}
export type EntryMarksService = ReturnType<typeof makeEntryMarksService>

declare module '#client/core' {
  interface Services {
    EntryMarksService: EntryMarksService
  }
}

export const entryMarksNeeds = ['TavrikStore', 'AuthenticationService', 'PageScope'] as const

export function makeEntryMarksService({
  TavrikStore,
  AuthenticationService,
  PageScope,
}: Needs<(typeof entryMarksNeeds)[number]>) {
  const waiting$ = PageScope.PersistedObservableValue<readonly EntryMark[]>({
    key: `tavrik-entry-marks-${AuthenticationService.getCurrentUserId()}`,
    value: [],
  })

  function follow({ listId, uuid, tagId }: EntryMark): void {
    const { load, subscribe } = TavrikStore.entry({ listId, uuid })
    const life = PageScope.child('entry to be marked')
    function stopWaiting(): void {
      life.end()
      waiting$.setValue(peek(waiting$).filter(each => each.uuid !== uuid))
    }
    const mark = (entry: ListEntry | undefined) => {
      if (!entry?.id || life.isEnded) return
      stopWaiting()
      const marking = TavrikStore.userTagAssignments().assign({ listId, listEntryId: entry.id, tagId })
      // The user has made the entry: an undo is to take that back.
      void TavrikStore.dispatch(marking, { addToUndoStack: false })
    }
    life.own(subscribe(mark))
    // One that can't be read now is told of when it changes. One that was refused, or is gone by now, never gets a number.
    load().then(mark, error => TavrikError.from(error).key === 'NOT_FOUND' && stopWaiting())
  }
  for (const mark of peek(waiting$)) follow(mark)

  return {
    mark(entry: Pick<ListEntry, 'listId' | 'uuid'>, tagId: number): void {
      const mark = { listId: entry.listId, uuid: entry.uuid, tagId }
      waiting$.setValue([...peek(waiting$), mark])
      follow(mark)
    },
  }
}
