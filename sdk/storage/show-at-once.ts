import type { InMemoryDb } from '../interfaces'

/**
 * For what somebody waits to see: settles when memory has it. The device gets it after all that copies are writing there,
 * and people are told where it has no room.
 */
export async function showAtOnce(
  inMemoryDb: Pick<InMemoryDb, 'initialLoad' | 'update'>,
  write: Parameters<InMemoryDb['update']>[0],
  options?: Parameters<InMemoryDb['update']>[1],
): Promise<void> {
  await inMemoryDb.initialLoad
  inMemoryDb.update(write, options).catch(() => {})
  // The update has waited for the same, and has written to memory by now.
  await inMemoryDb.initialLoad
}
