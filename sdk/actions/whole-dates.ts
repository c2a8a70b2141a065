/**
 * A date is decided on as a whole. Joined with parts of what somebody else has chosen meanwhile, it could end before it
 * begins, or lose its time.
 */
import { baseOf } from '#contract/base'
import { typeNameOf } from '#shared/entries/rules'
import type { AppliedAction, Data } from '../interfaces'

const parts = ['date', 'endDate', 'hasTime', 'duration'] as const

/** Editors give only what differs. An undo names what it takes back. */
export function withWholeDates(
  data: Data,
  { identifiers, payload }: AppliedAction<'UPDATE_LIST_ENTRY'>,
): AppliedAction<'UPDATE_LIST_ENTRY'>['payload'] {
  const entry = data.get('LIST_ENTRY', identifiers)
  if (!entry || baseOf(payload).undoes) return payload
  const dates = Object.values(data.get('LIST_ELEMENTS', { listId: identifiers.listId }) ?? {}).filter(
    element => typeNameOf(element) === 'Date' && parts.some(part => `${element.uuid}_${part}` in payload),
  )
  const names = dates.flatMap(({ uuid }) => parts.map(part => `${uuid}_${part}` as const))
  return names.length ? { ...Object.fromEntries(names.map(name => [name, entry[name] ?? null])), ...payload } : payload
}
