/** `TavrikNewListsService`: the lists that came while this tab was open, and that nobody has opened in it since. */
import { omit } from 'es-toolkit'
import { type Needs, peek, Scope } from '#client/core'
import type { List } from '#contract/lists'

export type TavrikNewListsService = ReturnType<typeof makeNewListsService>

declare module '#client/core' {
  interface Services {
    TavrikNewListsService: TavrikNewListsService
  }
}

export const newListsNeeds = ['SessionStorageService', 'ApplicationEventBus', 'TavrikUrlService'] as const

export function makeNewListsService({
  SessionStorageService,
  ApplicationEventBus,
  TavrikUrlService,
}: Needs<(typeof newListsNeeds)[number]>) {
  const scope = new Scope('TavrikNewListsService')
  const marks$ = scope.PersistedObservableValue<Record<string, true>>({
    key: 'tavrik-new-lists-service-store',
    value: {},
    storage: SessionStorageService,
  })

  function setIsNew(listShortId: string | undefined, isNew: boolean): void {
    const marks = peek(marks$)
    if (listShortId && Boolean(marks[listShortId]) !== isNew)
      marks$.setValue(isNew ? { ...marks, [listShortId]: true } : omit(marks, [listShortId]))
  }
  function findOpen(): string | undefined {
    const { name, params } = peek(TavrikUrlService.state$)
    return name.split('.')[0] === 'list' ? (params.listShortId as string) : undefined
  }

  return {
    init(): void {
      const gone = new Set<string>()
      ApplicationEventBus.on('tavrik-list-removed', ({ list }) => void gone.add(list.uuid))
      // What comes back from the archive is not new. And the word of a new list may come after its maker has opened it.
      ApplicationEventBus.on(
        'tavrik-list-added',
        ({ list }) => void (gone.has(list.uuid) || setIsNew(list.shortId, list.shortId !== findOpen())),
      )
      TavrikUrlService.state$.stream(() => setIsNew(findOpen(), false))
    },
    /** A drawing that asks follows the answer. */
    isListNew: (list: Pick<List, 'shortId'> | null | undefined): boolean =>
      Boolean(list?.shortId && marks$.getValue()[list.shortId]),
    onChange: (callback: () => void) => marks$.onChange(callback),
  }
}
