import { expect, test } from 'vitest'
import { makeCodeHighlighting } from './code'
import { makeMarkdownParser } from './flavored-markdown'

const code = makeCodeHighlighting(() => ({
  getLanguage: name => ['js', 'xml'].includes(name),
  highlight: source => ({ value: `<i>${source.trim()}</i>` }),
}))
const parser = makeMarkdownParser({ code, getTypesetter: () => formula => `[${formula}]` })
const render = (markdown: string) => parser.render(markdown).trim()
const formula = (tex: string) => `<span class="tavrik-math" title="${tex}">[${tex}]</span>`

test.each([
  ['a single sign stands before money', '$5 and $6', '<p>$5 and $6</p>'],
  ['a formula in a sentence', 'so $$a^{ $$ }  b$$ holds', `<p>so ${formula('a^{ $$ } b')} holds</p>`],
  ['a brace too many is no formula', '$$a}$$', '<p>$$a}$$</p>'],
  ['a formula without an end', 'a $$b', '<p>a $$b</p>'],
  ['a formula of several lines', '$$ dropped\na\n  b\n$$\nc', `<p>${formula('a b')}</p>\n<p>c</p>`],
  ['a formula alone in its line leaves the next alone', '$$a$$\n\nb', `<p>${formula('a')}</p>\n<p>b</p>`],
  ['marked words, nested', '^^a ^^b^^ *c*^^', '<p><mark>a <mark>b</mark> <em>c</em></mark></p>'],
  ['no marked words', '^^ a^^ ^^^b^^^ ^^^^', '<p>^^ a^^ ^^^b^^^ ^^^^</p>'],
  ['inserted words', 'a ++b++', '<p>a <ins>b</ins></p>'],
  ['scripts are no links', '[a](JavaScript:b) [a](&#106;avascript:b) [a](vbscript:b) [a](file:///b)', undefined],
  ['nor is data', '[a](data:text/html,b)', '<p>[a](data:text/html,b)</p>'],
  ['a place of this site is a link', '[a](b/c)', '<p><a href="b/c" title="" rel="noreferrer">a</a></p>'],
  [
    'a picture with styles',
    '![a](b.png "c [width: 9px]")',
    '<p><img src="b.png" alt="a" title="c " style="width: 9px"></p>',
  ],
  [
    'styles without a title',
    '![a](b.png "[width: 9px]")',
    '<p><img src="b.png" alt="a" title="a" style="width: 9px"></p>',
  ],
  [
    'a picture is called as it is described',
    '![*a*](data:image/png;base64,AA)',
    '<p><img src="data:image/png;base64,AA" alt="a" title="a"></p>',
  ],
  ['a line break', 'a\nb', '<p>a<br>b</p>'],
  ['a list counts from its first number', '3. a', '<ol start="3">\n<li>a</li>\n</ol>'],
  [
    'code in a sentence',
    '`&lt;`',
    '<p><code class="tavrik-code-block tavrik-code-block--singleline">&amp;lt;</code></p>',
  ],
])('%s', (_case, markdown, html) => {
  if (html) expect(render(markdown)).toBe(html)
  else expect(render(markdown)).not.toContain('<a')
})

test('numbered code in a language that is known by another name', () => {
  const numbers =
    '<span aria-hidden="true" class="tavrik-code-block__line-numbers unselectable"><span>1</span><span>2</span></span>'
  expect(render('```json line-numbers\na\nb\n```')).toBe(
    `<pre><code class="tavrik-code-block tavrik-code-block--multiline language-js tavrik-code-block--line-numbers"><i>a\nb</i>${numbers}</code></pre>`,
  )
  expect(render('```toString\n<a>\n```')).toContain('multiline">&lt;a&gt;')
})

test('a table knows its lines, and cuts and fills its rows', () => {
  const html = render('a|b|c|d\n:--|--:|:-:|---\n1|2|3|4|5\n1 \\| 2|\n\nend')
  expect(html).toContain('data-start-line="0" data-end-line="4"')
  expect([...html.matchAll(/<th(?: style="text-align:(\w+)")?>/g)].map(([, side]) => side)).toEqual([
    'left',
    'right',
    'center',
    undefined,
  ])
  expect([...html.matchAll(/<td[^>]*>([^<]*)/g)].map(([, cell]) => cell)).toEqual([
    '1',
    '2',
    '3',
    '4',
    '1 | 2',
    '',
    '',
    '',
  ])
  expect(render('a\nb|c\n-|-')).toContain('<p>a</p>\n<table')
})

const many = 100_000
test.each([
  ['open signs', '++a ^^a '.repeat(many)],
  ['brackets in a title', `![a](b "${'[x'.repeat(3 * many)}")`],
  ['backslashes in a table', `|a|\n|-|\n|${'\\'.repeat(3 * many)}|`],
  ['a wide and long table', `|a|\n|${'-|'.repeat(many)}\n${'|\n'.repeat(many)}`],
  ['thousands of tables', `|a\n|${'-|'.repeat(200)}\n${'|\n'.repeat(200)}\n`.repeat(many / 200)],
])('%s neither take minutes nor fill the memory: strangers write markdown, too', (_case, markdown) =>
  expect(parser.render(markdown).length).toBeLessThan(20 * many + 3 * markdown.length),
)
