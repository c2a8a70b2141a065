/** Files leave the disk only after the commit that deleted their records: until then it may still be taken back. */
import { rmSync } from 'node:fs'
import type { Database, Runtime } from '../runtime'
import { pathOf } from './receive'

export function noteFilesGone(database: Database, owner: 'listId' | 'workspaceId', id: number): void {
  database.prepare(`INSERT OR IGNORE INTO goneFiles SELECT uuid FROM files WHERE ${owner} = ?`).run(id)
}

/** Also what a server that was stopped in between has left. */
export function sweepFiles(runtime: Runtime): void {
  const gone = runtime.database
    .prepare('SELECT uuid FROM goneFiles WHERE uuid NOT IN (SELECT uuid FROM files)')
    .all() as { uuid: string }[]
  for (const path of gone.map(({ uuid }) => pathOf(runtime, uuid)))
    for (const each of [path, `${path}.sizes`]) rmSync(each, { recursive: true, force: true })
  runtime.database.exec('DELETE FROM goneFiles')
}
