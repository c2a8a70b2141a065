/** What other apps of the phone share becomes a new entry. Whatever arrives before that is saved joins it. */
import { unionBy } from 'es-toolkit'
import { type Needs, ObservableValue, peek } from '#client/core'
import type { Dialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'

export interface SharePayload {
  items: readonly { text?: string; uri?: string; name?: string; type?: string }[]
}
interface SharedFile {
  uri: string
  fileName: string | undefined
  mimetype: string | undefined
}

type Dependencies = Needs<'AuthenticationService' | 'WorkspacesAndListsLiveCache' | 'TavrikUrlService'>

export function makeShareHandler(
  makeDialog: (input: object) => Promise<Dialog<unknown>>,
  needed: Dependencies,
): (payload: SharePayload) => void {
  const { AuthenticationService, WorkspacesAndListsLiveCache, TavrikUrlService } = needed
  const text$ = ObservableValue('')
  const files$ = ObservableValue<readonly SharedFile[]>([])
  let isAsking = false

  async function ask(): Promise<void> {
    await new Promise(resolve => ObservableValue.when(AuthenticationService.currentUser$, resolve))
    await WorkspacesAndListsLiveCache.getWorkspacesWithLists()
    const dialog = await makeDialog({ text$, files$ })
    const listEntry = (await dialog.open({ shouldCloseOnStateChange: () => false }).catch(() => undefined)) as
      | ListEntry
      | undefined
    if (listEntry)
      void TavrikUrlService.goToResourceState({
        list: await WorkspacesAndListsLiveCache.getList({ id: listEntry.listId }),
        listEntry,
      })
  }

  return ({ items }) => {
    text$.setValue([peek(text$), items.find(({ text }) => text)?.text].filter(Boolean).join('\n'))
    const files = items.flatMap(({ uri, name, type }) => (uri ? { uri, fileName: name, mimetype: type } : []))
    files$.setValue(unionBy(peek(files$), files, ({ uri }) => uri))
    if (isAsking) return
    isAsking = true
    void ask().finally(() => {
      isAsking = false
      text$.setValue('')
      files$.setValue([])
    })
  }
}
