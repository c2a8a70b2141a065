import { expect, test } from 'vitest'
import { applicationScope } from '#client/core'
import { pageServices, show } from '../../core/testing'
import { isCopiedText } from '../clipboard'
import { EmbedRenderer } from './rich-text'

const notes = '<p>The plan <img src="/a.png"></p><ul><li>Cups</li></ul>'
test.each([
  ['all of it', 'main', notes],
  ['a line with a picture', 'p', '<p>The plan <img src="/a.png"></p>'],
  ['a point', 'li', '<ul><li>Cups</li></ul>'],
])('what somebody copies while reading comes whole into any other text: %s', async (_case, selected, expected) => {
  const application = pageServices().provide('TavrikEmbedRenderService', { renderHtmlContent() {} } as never)
  const page = show(<EmbedRenderer html={notes} />, applicationScope(application))
  await expect.poll(() => page.querySelector('li')).not.toBeNull()
  getSelection()?.selectAllChildren(page.matches(selected) ? page : (page.querySelector(selected) as Element))
  const clipboardData = new DataTransfer()
  const copy = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true })
  page.querySelector('li')?.dispatchEvent(copy)
  const copied = clipboardData.getData('text/html')
  expect(isCopiedText(copied)).toBe(true)
  expect(copied.replace(' data-copied-from=""', '')).toBe(expected)
})
