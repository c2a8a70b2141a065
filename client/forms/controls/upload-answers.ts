/** Brings picked files along when the form is sent. What has arrived once is not sent again with the next try. */
import { type Observable, type ObservableValue, peek, type Scope } from '#client/core'
import type { NewEntry } from '#contract/entries'
import type { FormControl } from '#shared/forms/controls'
import { FormRunContext } from '../run/form-run'

const stored = new WeakMap<File, number>()

interface Input {
  control$: Observable<FormControl>
  entry$: ObservableValue<NewEntry>
  /** Nothing brings them back once the page is loaded anew: it asks first. */
  hasFiles(): boolean
  getFiles(): readonly File[] | Promise<readonly File[]>
}

export function uploadAnswers(scope: Scope, { control$, hasFiles, getFiles }: Input): void {
  const run = scope.find(FormRunContext)
  const store = scope.service('TavrikStore')
  if (!run) return
  scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasFiles))
  async function upload(file: File, listId: number, elementUUID: string): Promise<number> {
    const known = stored.get(file)
    if (known !== undefined) return known
    const { id } = await store.dispatch(store.listFiles({ listId }).uploadForElement({ elementUUID, file }), {
      waitForServerResponse: true,
      manualErrorHandling: true,
      addToUndoStack: false,
    })
    stored.set(file, id)
    return id
  }
  scope.own(
    run.onBeforeSubmit(async entry => {
      const { element } = peek(control$)
      const files = element ? await getFiles() : []
      if (!element || !files.length) return entry
      const ids = await Promise.all(files.map(file => upload(file, element.listId, element.uuid)))
      const key = `${element.uuid}_files` as const
      return { ...entry, [key]: [...new Set([...(entry[key] ?? []), ...ids])] }
    }),
  )
}
