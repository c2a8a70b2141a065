import { expect, test } from 'vitest'
import { detectDevice } from './device'

const mac =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Safari/605.1.15'
const android = 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0'

test.each([
  ['a Mac', mac, 'MacIntel', 0, 'isMacOS'],
  ['an iPad that asks for the desktop site', mac, 'MacIntel', 5, 'isTablet isIOS'],
  [
    'an iPhone',
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) Version/17.4 Mobile/15E148',
    'iPhone',
    5,
    'isPhone isIOS',
  ],
  ['an Android phone', `${android} Mobile Safari/537.36`, 'Linux armv81', 5, 'isPhone isAndroid'],
  ['an Android tablet', `${android} Safari/537.36`, 'Linux armv81', 5, 'isTablet isAndroid'],
  [
    'Windows with a touch screen',
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/126.0.0.0',
    'Win32',
    10,
    'isWindows',
  ],
])('%s', (_case, userAgent, platform, maxTouchPoints, expected) => {
  const facts = Object.entries(detectDevice({ userAgent, platform, maxTouchPoints })).flatMap(([name, holds]) =>
    holds ? name : [],
  )
  expect(facts.join(' ')).toBe(expected)
})
