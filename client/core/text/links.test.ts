import { expect, test } from 'vitest'
import { linkTo } from './links'

test.each([
  ['https://example.org', '_blank'],
  [' HTTP://example.org', '_blank'],
  ['/lists/7', undefined],
  ['mailto:anna@example.org', undefined],
  ['notes://open?id=7', undefined],
])('%s becomes a link', (address, target) => {
  expect(linkTo(address)).toEqual({ href: address, target, rel: 'noopener' })
})

test.each([
  'javascript:alert(1)',
  'JavaScript:alert(1)',
  ' \u0001java\tscr\nipt:alert(1)',
  'java\u200bscript:alert(1)',
  'vbscript:a',
  'livescript:a',
  'data:text/html,a',
  'blob:https://example.org/7',
  'file://evil.example/share/run.exe',
])('%j does not', address => {
  expect(linkTo(address)).toEqual({})
})
