import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { aList } from '#shared/entries/testing'
import { makeTemplatesService } from './templates-service'

test.each([
  ['opens for whoever waits at home, also when home takes longer than the copy', 'index', [1]],
  ['leaves those in peace who have gone elsewhere meanwhile', 'list', []],
])('a used template %s', async (_case, screen, expected) => {
  const state$ = ObservableValue({ name: 'templates.details' })
  const opened: number[] = []
  let arrive = () => {}
  const service = makeTemplatesService({
    WorkspacesAndListsLiveCache: {
      getWorkspacesWithLists: async () => {},
      getWorkspacesInWhichWeCanCreateLists: () => [{ id: 5 }],
      // The last step of copying.
      reload: async () => void setTimeout(arrive),
    },
    ListModelService: { cloneListTemplate: async () => aList() },
    TavrikStore: { isOnline: () => true, syncAllUserResources: async () => {} },
    ToastService: { createSpinner: (copying: Promise<unknown>) => copying },
    TavrikUrlService: {
      state$,
      goToState: () =>
        new Promise<void>(resolve => {
          arrive = () => {
            state$.setValue({ name: screen })
            resolve()
          }
        }),
      goToResourceState: ({ list }: { list: { id: number } }) => void opened.push(list.id),
    },
  } as never)
  await service.useTemplate({ template: { name: 'Event', listToClone: aList() } as never })
  expect(opened).toEqual(expected)
})
