import { expect, test } from 'vitest'
import { highlightMentions, highlightMultiple, replaceUrlsWithLinks, shortenHtml } from './markup'

test.each([
  ['what fits stays', '<p>Hello</p>', 5, '<p>Hello</p>'],
  [
    'the ellipsis stands inside the markup that is cut',
    '<p>One <b>two three</b> four</p>',
    8,
    '<p>One <b>two…</b></p>',
  ],
  ['a node that would fit exactly gives up its last letter', '<b>One</b><i>two</i>', 3, '<b>On…</b>'],
  ['500 without a limit', `<p>${'x'.repeat(600)}</p>`, undefined, `<p>${'x'.repeat(499)}…</p>`],
])('cutting markup: %s', (_case, html, limit, cut) => expect(shortenHtml(html, limit)).toBe(cut))

const plainly = (html: string) => html.replace(/<span class="tavrik-highlight-match">(.*?)<\/span>/g, '[$1]')
const words = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => `w${from + index}`).join(' ')

test.each([
  ['once each, whatever the case', 'Anna', ['a', 'a', ''], {}, '[A]nn[a]'],
  ['a term with a sign of markup', 'a <b> c', '<b', {}, 'a [&lt;b]&gt; c'],
  ['never inside a character reference', 'camp & fault <', ['amp', 'lt'], {}, 'c[amp] &amp; fau[lt] &lt;'],
  ['never inside a tag', '<a href="x">a</a>', 'a', { htmlIsAlreadyEscaped: true }, '<a href="x">[a]</a>'],
  [
    'ten words on each side',
    words(1, 60),
    'w30',
    { truncateAroundTerms: true },
    `… ${words(20, 29)} [w30] ${words(31, 40)} …`,
  ],
  [
    'windows that overlap are one',
    words(1, 25),
    ['w15', 'w11'],
    { truncateAroundTerms: true },
    `${words(1, 10)} [w11] w12 w13 w14 [w15] ${words(16, 25)}`,
  ],
  ['the beginning where nothing is found', 'x'.repeat(300), 'y', { truncateAroundTerms: true }, `${'x'.repeat(199)}…`],
])('marking: %s', (_case, text, terms, options, marked) =>
  expect(plainly(highlightMultiple(text, terms, options))).toBe(marked),
)

test.each([
  ['see www.example.org/a?b=1&c=2', {}, ['https://www.example.org/a?b=1&c=2']],
  ['https://example.org and mara@example.org', {}, ['https://example.org', 'mailto:mara@example.org']],
  [
    'It is at https://example.org/a. Or <https://example.org/b>, or https://example.org/?c=1&d!',
    {},
    ['https://example.org/a', 'https://example.org/b', 'https://example.org/?c=1&d'],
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
