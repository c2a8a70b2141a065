/*
 * Checks how the page recognises its browser, its host and a Shift+Tab that arrives without a
 * name. Browser and host run as tables, in which the result is flattened into one string, so a new
 * case is one more row. Host cases pass their own objects to `detectHost`, not the real window.
 */
import { expect, test } from 'vitest'
import { detectBrowser } from './browser'
import { detectHost } from './constants'
import { nameShiftTab } from './shift-tab'

/**
 * Ends before the Safari part so that rows can go on from it. With `Edg/` added the browser
 * becomes msedge, which stands before chrome in the list, while the engine stays blink.
 */
const blink = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.6478.61'
test.each([
  [
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4.1 Safari/605.1.15',
    'safari webkit 17.4.1',
  ],
  [`${blink} Safari/537.36`, 'chrome blink 126.0.6478.61'],
  [`${blink} Safari/537.36 Edg/125.0.2535.92`, 'msedge blink 125.0.2535.92'],
  ['Mozilla/5.0 (X11; Linux x86_64; rv:127.0) Gecko/20100101 Firefox/127.0', 'firefox gecko 127.0'],
  [
    'Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 (KHTML, like Gecko) SamsungBrowser/25.0 Chrome/121.0 Mobile Safari/537.36',
    'samsungBrowser blink 25.0',
  ],
  ['Mozilla/5.0 (Windows NT 10.0; WOW64; Trident/7.0; rv:11.0) like Gecko', 'msie msie 11.0'],
  [
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) CriOS/126.0 Mobile/15E148',
    'chrome webkit 126.0',
  ],
])('%s', (userAgent, expected) => {
  const { name, engine, version } = detectBrowser(userAgent)
  expect(`${name} ${engine} ${version}`).toBe(expected)
})

const page = (given: object) => ({ self: 1, top: 1, ...given }) as unknown as typeof globalThis
/**
 * Reading `top` throws, which has to count as framed. The row below copies the getter by its
 * descriptor, since spreading this object would call it and throw while the table is being built.
 */
const foreignFrame = {
  get top() {
    throw new Error('Blocked a frame from accessing a cross-origin frame')
  },
}
// The last column names the flags that are true, in the order in which `detectHost` returns them;
// an empty string means none. In the row where the shell wins, `windowsStore: false` is a given
// answer, so `??` does not go on to the older flag.
test.each([
  ['a browser tab', page({}), ''],
  ['an empty shell object is none', page({ tavrikDesktopShell: {} }), ''],
  ['a shell', page({ tavrikDesktopShell: { version: '3.0.0' } }), 'isInsideDesktopShell'],
  [
    'the shell wins over the older flag',
    page({
      tavrikDesktopShell: { is: { windowsStore: false } },
      tavrikLegacyDesktopShell: { isFromWindowsStore: true },
    }),
    'isInsideDesktopShell',
  ],
  [
    'an older shell',
    page({ tavrikLegacyDesktopShell: { isThere: true, isFromWindowsStore: true } }),
    'isInsideDesktopShell isInWindowsStore',
  ],
  ['only true counts', page({ tavrikLegacyDesktopShell: { isThere: 'yes' }, tavrikIsInLegacyBrowser: 1 }), ''],
  [
    'a frame of another origin',
    Object.defineProperties(page({}), Object.getOwnPropertyDescriptors(foreignFrame)),
    'isInsideAnIframe',
  ],
])('%s', (_case, given, expected) => {
  expect(
    Object.entries(detectHost(given))
      .flatMap(([name, holds]) => (holds ? name : []))
      .join(' '),
  ).toBe(expected)
})

test('a key that a browser does not know stays unknown, but for Tab', () => {
  const target = new EventTarget()
  const keys: unknown[] = []
  nameShiftTab(target)
  target.addEventListener('keydown', event => keys.push((event as KeyboardEvent).key))
  // A plain `Event` has neither `key` nor `code`, so both are put on it. `Lang1` shows that an
  // unidentified key alone is not renamed.
  for (const code of ['Tab', 'Lang1'])
    target.dispatchEvent(Object.assign(new Event('keydown'), { key: 'Unidentified', code }))
  expect(keys).toEqual(['Tab', 'Unidentified'])
})
