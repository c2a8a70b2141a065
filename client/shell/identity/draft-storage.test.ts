import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { makeDraftStorageService } from './draft-storage'

test('a text stays that of its user, also when they go on typing while they are signed out', () => {
  const texts = new Map<string, string>()
  const SessionStorageService = {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
    removeItem: (key: string) => void texts.delete(key),
  }
  const currentUser$ = ObservableValue<{ id: number } | undefined>({ id: 1 })
  const drafts = makeDraftStorageService({ SessionStorageService, AuthenticationService: { currentUser$ } } as never)
  const readAs = (user: { id: number } | undefined) => {
    currentUser$.setValue(user)
    return drafts.open().getItem('title')
  }
  const ofMara = drafts.open()
  ofMara.setItem('title', 'Surprise')
  expect(readAs(undefined)).toBeNull()
  ofMara.setItem('title', 'Surprise for Jonas')
  expect([readAs(undefined), readAs({ id: 2 }), readAs({ id: 1 })]).toEqual([null, null, 'Surprise for Jonas'])
})
