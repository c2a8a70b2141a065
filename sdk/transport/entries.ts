import { chunk } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { Ask } from '../interfaces'

/** They travel in the address, and servers refuse long ones. */
const maxNamedInAddress = 100

export async function askForEntries(
  ask: Ask,
  listId: number,
  { uuids, allowDeprecated }: { uuids: readonly string[]; allowDeprecated: boolean },
): Promise<ListEntry[]> {
  const found: ListEntry[] = []
  for (const some of chunk(uuids, maxNamedInAddress))
    found.push(
      ...(await ask('GET lists/:listAllId/entriesViaUUIDs', { listAllId: listId, uuids: some, allowDeprecated })),
    )
  return found
}
