import { expect, test } from 'vitest'
import { applicationScope } from '#client/core'
import { pageServices, show } from '../../core/testing'
import { isCopiedText } from '../clipboard'
import { makeEmbedRenderService } from '../embeds/embed-service'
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

test('only pages of other sites open beside this one', async () => {
  const isInAppUrl = (url: string) => new URL(url).origin === location.origin
  const embeds = makeEmbedRenderService({ TavrikUrlService: { isInAppUrl }, globals: {} } as never)
  const application = pageServices().provide('TavrikEmbedRenderService', embeds)
  const links = ['https://example.org/', '/home', 'tel:+431234'].map(address => `<a href="${address}">${address}</a>`)
  const page = show(<EmbedRenderer html={links.join(' ')} />, applicationScope(application))
  const read = () => [...page.querySelectorAll('a')].map(({ target, rel }) => [target, rel])
  await expect.poll(read).toEqual([
    ['_blank', 'noopener'],
    ['', ''],
    ['', ''],
  ])
})
