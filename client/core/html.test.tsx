import { expect, test, vi } from 'vitest'
import { makeRandom } from '#shared/utils/random'
import { Html, sanitizeHtml } from './html'
import { ObservableValue } from './reactive/observable'
import { component, mount } from './screen/component'
import { drawn, show } from './testing'
import { sanitizeHtml as sanitize } from './text/sanitize-html'

test.each([
  ['a script shows as text', '<script>alert(1)</script>', '&lt;script>alert(1)&lt;/script>'],
  [
    'so does an address in angle brackets',
    'Ask <anna@example.org> or <b>me</b>',
    'Ask &lt;anna@example.org&gt; or <b>me</b>',
  ],
  ['handlers go, marks stay', '<p onclick="alert(1)" data-start-line="3" id="x">a</p>', '<p data-start-line="3">a</p>'],
  ['comments go', 'a<!-- <b>b</b> -->c', 'ac'],
  ['a script is no address', '<a href="JavaScript:alert(1)">a</a>', '<a>a</a>'],
  ['nor with a hidden tab', '<a href=" java&Tab;script:alert(1)">a</a>', '<a>a</a>'],
  [
    'other apps have addresses',
    '<a href="chat://team/7" target="team">a</a>',
    '<a href="chat://team/7" target="team" rel="noopener">a</a>',
  ],
  [
    'an escaped quote stays inside',
    '<a href="/a&quot; onclick=&quot;b">a</a>',
    '<a href="/a&quot; onclick=&quot;b">a</a>',
  ],
  [
    'a picture may be data',
    '<img src="data:image/png;base64,AA" alt="a">',
    '<img src="data:image/png;base64,AA" alt="a">',
  ],
  ['but no page', '<img src="data:text/html,<p>">', '<img>'],
  [
    'styles keep to the text',
    '<i style="position: absolute; color: red; --ui: 1">a</i>',
    '<i style="color: red;">a</i>',
  ],
  [
    'a place in the text',
    '<i style="position: relative; top: 1px">a</i>',
    '<i style="position: relative; top: 1px;">a</i>',
  ],
  [
    'and tell nobody',
    '<i style="background-color: red; list-style-image: url(//a.b/c)">a</i>',
    '<i style="background-color: red;">a</i>',
  ],
  [
    'one for a drawing stays with it',
    '<svg><style>g { fill: red }</style></svg>',
    '<svg><style>@scope { g { fill: red; } }</style></svg>',
  ],
  [
    'nobody borrows the page’s own looks',
    '<p class="ui-dialog tavrik-math x">a</p><p class="ui-menu">b</p>',
    '<p class="tavrik-math x">a</p><p>b</p>',
  ],
  ['a style sheet for the page goes', 'a<style>body { color: red }</style>', 'a'],
])('%s', async (_case, html, expected) => {
  expect(await sanitizeHtml(html)).toBe(expected)
})

test('whatever the pieces are put together to, nothing that runs comes out', () => {
  const attack = '<img src=x onerror=alert(1)>'
  const tags =
    'svg style title desc math mtext foreignobject p table td noscript textarea template form select xmp script defs g text switch metadata'
  const pieces = [
    ...tags.split(' ').flatMap(tag => [`<${tag}>`, `</${tag}>`]),
    ...[
      attack,
      `</title>${attack}`,
      `[a="</style>${attack}"] { color: red }`,
      `title="-->${attack}"`,
      '&lt;img src=x onerror=alert(1)&gt;',
    ],
    ...[
      '<a href="',
      'href="javascript:alert(1)"',
      '<animatetransform attributename=href ',
      '<b ',
      '">',
      '>',
      "'",
      '<!--',
      '-->',
      '<![CDATA[',
      ']]>',
    ],
  ]
  const { below, pick } = makeRandom(7)
  const page = document.implementation.createHTMLDocument().body
  for (let run = 0; run < 3000; run++) {
    const html = Array.from({ length: 2 + below(8) }, () => pick(pieces)).join('')
    page.innerHTML = sanitize(html)
    // Read once more, since a browser may understand what it wrote itself in another way.
    page.innerHTML = String(page.innerHTML)
    const runs = page.querySelectorAll('script, template, form, math, foreignObject, [onerror], [href*="script:"]')
    expect([...runs], html).toEqual([])
  }
})

test('a drawing keeps its parts, and styles itself only', async () => {
  const drawing = `<svg viewbox="0 0 9 9"><defs><style>@import "a.css"; .x, p { fill: lime; color: lime } :scope { position: fixed }</style>
    <lineargradient id="g"><stop offset="1" style="stop-color: red"></stop></lineargradient></defs>
    <rect class="x" width="9" height="9"></rect><path d="M0 0L9 9" style="stroke: url(#g)"></path><text x="1">a</text></svg>`
  const place = show(
    <>
      <p class="x">outside</p>
      <Html html={drawing} />
    </>,
  )
  await expect.poll(() => place.querySelector('svg')).toBeTruthy()
  const styleOf = (selector: string) => getComputedStyle(place.querySelector(selector) as Element)
  expect([...place.querySelectorAll('svg *')].map(part => part.localName).join(' ')).toBe(
    'style defs linearGradient stop rect path text',
  )
  expect([styleOf('rect').fill, styleOf('p').color, styleOf('svg').position]).toEqual([
    'rgb(0, 255, 0)',
    'rgb(0, 0, 0)',
    'static',
  ])
  expect(styleOf('path').stroke).toContain('#g')
})

test('what was mounted in markup ends when other markup comes, and the same markup is left alone', async () => {
  const html$ = ObservableValue('<p>a <span></span></p>')
  const ended = vi.fn()
  const Badge = component('badge', (_, scope) => {
    scope.own(ended)
    return () => 'badge'
  })
  const Part = component('part', () => () => (
    <Html
      html={html$.getValue()}
      enliven={(markup, scope) => void mount(scope, markup.querySelector('span') as Element, <Badge />)}
    />
  ))
  const place = show(<Part />)
  await expect.poll(() => place.textContent).toBe('a badge')
  const paragraph = place.querySelector('p')
  html$.setValue('<p onclick="a()">a <span></span></p>')
  await drawn()
  expect([place.querySelector('p') === paragraph, ended.mock.calls.length]).toEqual([true, 0])
  html$.setValue('<p>b <span></span></p>')
  await drawn()
  expect([place.textContent, ended.mock.calls.length]).toEqual(['b badge', 1])
})
