import { expect, test } from 'vitest'
import { read } from './frame-messages'

const [own, fn] = ['https://app.example.com', 'PublishListPreviewDialog.setUrl'] as const
const message = { tavrikCrossDomainWorkaround: true, fn, url: 'https://public.example.com/c/a' }

test.each([
  ['the preview', own, message, message.url],
  ['another site', 'https://example.org', message, undefined],
  ['an extension of the browser', own, 'ready', undefined],
  ['something that only looks like it', own, { ...message, tavrikCrossDomainWorkaround: 1 }, undefined],
  ['a message with another purpose', own, { ...message, fn: 'UiVisibilityService.setHiddenUiElements' }, undefined],
])('a message from %s', (_from, origin, data, url) => {
  expect(read({ data, origin } as MessageEvent, own, fn)?.url).toBe(url)
})
