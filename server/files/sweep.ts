/** Files leave the disk only after the commit that deleted their records: until then it may still be taken back. */
import { rmSync } from 'node:fs'
import type { Runtime } from '../runtime'
import { pathOf } from './receive'

/** Also what a server that was stopped in between has left. */
export function sweepFiles(runtime: Runtime): void {
  const gone = runtime.database.prepare('SELECT uuid FROM goneFiles').all() as { uuid: string }[]
  if (!gone.length) return
  const isNeeded = runtime.database.prepare('SELECT 1 FROM files WHERE uuid = ?')
  for (const { uuid } of gone)
    if (!isNeeded.get(uuid))
      for (const path of [pathOf(runtime, uuid), `${pathOf(runtime, uuid)}.sizes`])
        rmSync(path, { recursive: true, force: true })
  runtime.database.exec('DELETE FROM goneFiles')
}
