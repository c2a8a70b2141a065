/** The changes of entries that are gone, out of many that don't need each other: the user is told once of all of them. */
import type { LeftOut, QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { textEllipsis } from '#shared/formats/entries'
import type { Ask, Collaborators } from '../interfaces'
import { nameSome } from './name-some'
import { readValues } from './typed-values'

/** What was to be made below an entry that is gone still has a place elsewhere: its user decides on it. */
const isChangeOfOne = ({ action, resource }: QueuedAction) => resource === 'LIST_ENTRY' && !action.startsWith('CREATE')

/** With a whole list go all changes of it, and that is a question of its own. */
async function findGoneLists(
  { tavrikFetch }: Pick<Collaborators, 'tavrikFetch'>,
  actions: readonly QueuedAction[],
): Promise<ReadonlySet<number>> {
  const listIds = [...new Set(actions.map(({ identifiers }) => (identifiers as { listId: number }).listId))]
  const [first] = actions
  const asked = listIds.map(listId =>
    tavrikFetch
      .forAction(first as QueuedAction)('GET lists/:listAllId', { listAllId: listId })
      .then(
        ({ deprecated_at }) => (deprecated_at ? [listId] : []),
        () => [listId],
      ),
  )
  return new Set((await Promise.all(asked)).flat())
}

export async function findLeftOut(
  collaborators: Pick<Collaborators, 'tavrikFetch'>,
  actions: readonly QueuedAction[],
  refused: ReadonlyMap<string, TavrikError>,
): Promise<readonly QueuedAction[]> {
  const missing = actions.filter(action => isChangeOfOne(action) && refused.get(action.uuid)?.key === 'NOT_FOUND')
  const goneLists = await findGoneLists(collaborators, missing)
  return missing.filter(({ identifiers }) => !goneLists.has((identifiers as { listId: number }).listId))
}

/** So many are looked for: each is a request of its own. */
const maxLookedFor = 50

/**
 * Words that one change gives to many entries, of which somebody has deleted some for good meanwhile. The server answers
 * with those that it has changed.
 */
export async function tellOfGoneEntries(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  ask: Ask,
  { titles, value, listId }: { titles: ReadonlyMap<string, string | null | undefined>; value: string; listId: number },
): Promise<void> {
  const isGone = (entryAllId: string) =>
    ask('GET lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId }).then(
      () => false,
      error => TavrikError.from(error).key === 'NOT_FOUND',
    )
  const suspects = [...titles].slice(0, maxLookedFor)
  const areGone = await Promise.all(suspects.map(([uuid]) => isGone(uuid)))
  const gone = suspects.filter((_, index) => areGone[index])
  const data: LeftOut = { count: gone.length, entries: nameSome(gone.map(([, title]) => title)), value }
  if (gone.length) emitEvent({ name: 'workerError', workerErrorType: 'ENTRIES_GONE', data })
}

export function emitLeftOutEvent(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  actions: readonly QueuedAction[],
): void {
  const own = actions.filter(({ failSilently }) => !failSilently)
  if (!own.length) return
  const titles = [...new Set(own.map(({ about }) => about?.title || textEllipsis))]
  const data: LeftOut = {
    count: new Set(own.map(({ identifiers }) => (identifiers as { uuid: string }).uuid)).size,
    entries: nameSome(titles),
    value: own.flatMap(({ about, payload }) => readValues({ about, payload: (payload ?? {}) as object })).join('\n'),
  }
  emitEvent({ name: 'workerError', workerErrorType: 'ENTRIES_GONE', data })
}
