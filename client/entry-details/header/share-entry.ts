import { peek, type Scope } from '#client/core'
import type { DetailsState } from '../details-state'

/** Hands the address of an entry on: by the device's own sheet, or to be pasted. */
export function shareEntry(scope: Scope, { list$, listEntry$ }: DetailsState): void {
  const { displayString, shortId, uuid } = peek(listEntry$)
  const place = { listShortId: peek(list$).shortId, entryAllId: shortId ?? uuid, entryName: displayString ?? '' }
  const link = scope.service('TavrikUrlService').getEntryHref({ ...place, includeView: false, absolute: true })
  if (link) void scope.service('TavrikShareService').shareLink({ link, text: displayString ?? undefined })
}
