import { expect, test } from 'vitest'
import { highlightMentions, replaceUrlsWithLinks } from './markup'

test.each([
  ['see www.example.org/a?b=1&c=2', {}, ['https://www.example.org/a?b=1&c=2']],
  ['https://example.org and mara@example.org', {}, ['https://example.org', 'mailto:mara@example.org']],
  [
    'It is at https://example.org/a. Or <https://example.org/b>, or https://example.org/?c=1&d!',
    {},
    ['https://example.org/a', 'https://example.org/b', 'https://example.org/?c=1&d'],
  ],
  [
    "kate.o'brien@mail.com, salaün@mail.fr, celui d'hugo@studio.fr, info@bücher.de.",
    {},
    ["mailto:kate.o'brien@mail.com", 'mailto:salaün@mail.fr', 'mailto:hugo@studio.fr', 'mailto:info@bücher.de'],
  ],
  ['+49 30 1234567 or +49 40 7654321', {}, ['tel:+49 30 1234567']],
  ['https://example.org <b>now</b>', { htmlIsAlreadyEscaped: true }, []],
  ['javascript:https://example.org/%0Aalert(1)', {}, []],
  ['https://a"onclick="alert(1)@example.org', {}, ['https://a"onclick="alert(1)@example.org']],
])('links in %s', (text, options, addresses) => {
  const { body } = new DOMParser().parseFromString(replaceUrlsWithLinks(text, options), 'text/html')
  expect([...body.querySelectorAll('a')].map(link => link.getAttribute('href'))).toEqual(addresses)
  expect(body.querySelector('[onclick]')).toBeNull()
})

test('mentions are bold, addresses are none', () =>
  expect(highlightMentions('@mara <3 a@b.org')).toBe('<b>@mara</b> &lt;3 a@b.org'))
