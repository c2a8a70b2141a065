import { expect, test } from 'vitest'
import { applicationScope, ObservableValue } from '#client/core'
import type { StoredFile } from '#contract/files'
import { TavrikError } from '#shared/errors/errors'
import { pageServices, show } from '../../core/testing'
import { ImageThumbnail } from './thumbnails'

test('a picture that was lost with the connection comes with it', async () => {
  let check = (_: { onLine: boolean }) => {}
  const isOnline$ = ObservableValue(false)
  const store = {
    isOnline$,
    onConnectionChanged(listener: typeof check) {
      check = listener
      return () => {}
    },
  }
  const downloadFileThumbnailAsBlob = async () => {
    if (!isOnline$.getValue()) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
    return new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], { type: 'image/svg+xml' })
  }
  const application = pageServices()
    .provide('TavrikStore', store as never)
    .provide('TavrikFileService', { hasThumbnail: () => true, downloadFileThumbnailAsBlob } as never)
  const file = { uuid: 'one', fileName: 'window.png' } as StoredFile
  const page = show(<ImageThumbnail file={file} />, applicationScope(application))
  await expect.poll(() => page.querySelector('svg')).not.toBeNull()

  isOnline$.setValue(true)
  check({ onLine: true })
  await expect.poll(() => page.querySelector('img')?.alt).toBe('window.png')
  expect(page.querySelector('svg')).toBeNull()
})
