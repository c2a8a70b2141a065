import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import { aList } from '#shared/entries/testing'
import { makeRecentListsService } from './recent-lists-service'

test.each([
  ['the first again writes nothing', 'abc', 'a', undefined, 'ab'],
  ['the third comes to the front, once', 'acb', 'b', 'bac', 'ba'],
  ['the eleventh pushes the oldest out', 'cdefghijkb', 'a', 'acdefghijk', 'a'],
])('%s', async (_, before, opened, written, shown) => {
  const settings$ = ObservableValue({ recentListShortIds: [...before] })
  let saved: string | undefined
  const service = makeRecentListsService({
    AuthenticationService: {
      getUserSettings: () => settings$.getValue(),
      updateUserSettings(settings: { recentListShortIds: string[] }) {
        saved = settings.recentListShortIds.join('')
        settings$.setValue(settings)
      },
    },
    WorkspacesAndListsLiveCache: { lists$: ObservableValue([aList({ shortId: 'a' }), aList({ shortId: 'b' })]) },
  } as never)
  await service.setMostRecentList({ list: { shortId: opened } })
  expect([saved, peek(service.recentLists$).map(({ shortId }) => shortId)]).toEqual([written, [...shown]])
})
