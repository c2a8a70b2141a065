/** Tells whoever takes something back what of it stays, because somebody else has changed it since. */
import { isEqual, uniqWith } from 'es-toolkit'
import { shorten } from '#shared/text/shorten'
import type { LeftAlone } from '#shared/utils/left-alone'
import type { Database } from '../runtime'
import type { Origin } from './acting'
import { openRecords, type RecordKey, resources } from './records'

/** By its key, since only its reader knows its title; or the name of what has no record of its own. */
export type LeftRecord = RecordKey | string

const maxTitles = 6

/** `own`: what the change is about. */
export function nameLeft(noted: readonly LeftAlone[], own?: RecordKey): readonly LeftRecord[] | undefined {
  const keyOf = (left: LeftAlone): LeftRecord => {
    if (typeof left === 'string') return left
    if (left) return ['LIST_ENTRY', { listId: left.listId, uuid: left.uuid }]
    return own && resources.has(own[0]) ? own : ''
  }
  return noted.length ? uniqWith(noted.map(keyOf), isEqual) : undefined
}

/** Once a request: a header has little room. */
export function tellOfLeft(
  database: Database,
  { caller, tell }: Origin,
  done: readonly { left?: readonly LeftRecord[] | undefined }[],
): void {
  const left = done.flatMap(each => each.left ?? [])
  if (!left.length) return
  const read = openRecords({ database, caller })
  const titles = left.slice(0, maxTitles).map(each => {
    if (typeof each === 'string') return each
    const { displayString, name } = (read(each) ?? {}) as { displayString?: string | null; name?: string }
    return displayString ?? name ?? ''
  })
  const told = [['count', String(left.length)], ...titles.map(title => ['title', shorten(title)])]
  tell.asker('leftAlone', String(new URLSearchParams(told)))
}
