import { expect, test } from 'vitest'
import type { Background } from '#contract/backgrounds'
import { openTestPage } from '../../testing'
import { PageBackground } from './background'

test('the default of the platform keeps the colour and the theme that its staff gave it', async () => {
  const background: Background = {
    id: 1,
    type: 6,
    style: 0,
    theme: 2,
    colorHex: '#ff8800',
    fileId: null,
    previewFileShortId: null,
    role: null,
    resourceRole: 'lightDefault',
    userId: null,
    listId: null,
  }
  const { application, show } = await openTestPage({
    more: step => {
      step.set('BACKGROUNDS', {}, [background])
    },
  })
  const place = show(<PageBackground />)
  const color = () => place.querySelector<HTMLElement>('.tavrik-background')?.style.backgroundColor
  await expect.poll(color).toBe('rgb(255, 136, 0)')
  expect(application.get('BackgroundsService').activeBackground$.getValue()?.theme).toBe(background.theme)
})
