/** `GlobalAddEntryService`: the dialog that adds an entry from anywhere, one at a time. */

import type { Needs } from '#client/core'
import { carryOut } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

export type GlobalAddEntryService = ReturnType<typeof makeGlobalAddEntryService>

declare module '#client/core' {
  interface Services {
    GlobalAddEntryService: GlobalAddEntryService
  }
}

export interface QuickAddRequest {
  /** Chosen in advance. */
  selectedList?: List | null
  showListSelection?: boolean
  closeOnClickOutside?: boolean
  closeOnEscape?: boolean
  closeOnStateChange?: boolean
  /** Whether people are led to the new entry. */
  openCreatedEntry?: boolean
}
const usual: Required<QuickAddRequest> = {
  selectedList: null,
  showListSelection: true,
  closeOnClickOutside: true,
  closeOnEscape: true,
  closeOnStateChange: true,
  openCreatedEntry: true,
}

type CreatedEntry = Pick<ListEntry, 'listId' | 'uuid' | 'shortId' | 'displayString'>

export const globalAddEntryNeeds = ['appConfig', 'TavrikStore', 'TavrikUrlService'] as const

export function makeGlobalAddEntryService({
  appConfig,
  TavrikStore,
  TavrikUrlService,
}: Needs<(typeof globalAddEntryNeeds)[number]>) {
  let open: Promise<unknown> | undefined

  async function openCreatedEntry({ listId, uuid, shortId, displayString }: CreatedEntry): Promise<unknown> {
    const list = await TavrikStore.list({ id: listId }).load()
    return TavrikUrlService.goToEntryState({
      listShortId: list.shortId,
      listName: list.name,
      entryAllId: shortId ?? uuid,
      entryName: displayString ?? undefined,
    })
  }

  async function ask(request: Required<QuickAddRequest>): Promise<unknown> {
    const makeDialog = appConfig.getInContext('GlobalAddEntryDialog')
    if (!makeDialog) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
    return (await makeDialog(request)).open()
  }

  return {
    openCreatedEntry,
    /** Whoever asks while the dialog is open waits for its result, too. */
    openDialog(given: QuickAddRequest = {}): Promise<unknown> {
      if (open) return open
      const request = { ...usual, ...given }
      const asking = ask(request).finally(() => {
        open = undefined
      })
      open = asking
      return asking.then(entry => {
        if (entry && request.openCreatedEntry) carryOut(openCreatedEntry(entry as CreatedEntry))
        return null
      })
    },
  }
}
