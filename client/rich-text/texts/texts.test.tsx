import { expect, test, vi } from 'vitest'
import { linkTo } from '#client/core'
import { convertTable } from '../markdown/html-table'
import { makeMarkdownService } from './markdown-service'
import { makeTextfieldControlService, type TextType } from './text-service'

const TavrikUrlService = {
  getAttributesForLink: ({ url }: { url: string }) => linkTo(url),
  fileUrl: ({ fileId }: { fileId: number }) => `https://app.example.com/api/v1/files/${fileId}`,
} as never
const texts = makeTextfieldControlService({ TavrikUrlService })

test.each<[string, string, `${TextType} ${TextType}`, string]>([
  ['line breaks', 'a<br />b &amp;&nbsp;c', 'html plain', 'a\nb &\u00a0c'],
  ['blocks that touch are no single word', '<ul><li>a</li><li>b</li></ul><p>c</p>', 'html plain', 'a\nb\nc'],
  ['programs are no words', '<style>p {}</style>a<script>b</script>', 'html plain', 'a'],
  ['a sign stays as typed', 'a < b\r\nc', 'plain html', 'a < b<br>c'],
  ['one line end goes', '# a\n\nb', 'markdown plain', 'a\nb'],
  ['a heading', '<h3>a</h3>b', 'html markdown', '### a\nb'],
  [
    'cells as spreadsheets copy them',
    '<html><head><meta name=a></head>\n<body><table><tr><td>a</td></tr></table></body></html>',
    'html markdown',
    '||\n|--- |\n|a|',
  ],
  ['a link with a title', '<a href="/b" title="c">a</a>', 'html markdown', '[a | c](/b)'],
  ['a link of a document', '<a href="https://b.c/" title="https://b.c">a</a>', 'html markdown', '[a](https://b.c/)'],
  [
    'a link that shows its target stays',
    '<a href="/b" tavrik-inline="x">a</a>',
    'html markdown',
    '<a href="/b" tavrik-inline="x">a</a>',
  ],
  ['what looks like markup', '<p>&lt;b&gt; ^^a^^ $$b$$ *c*</p>', 'html markdown', '\\<b> \\^^a\\^^ \\$$b\\$$ \\*c\\*'],
  [
    'numbered code',
    '<pre><code class="language-js">a<span class="tavrik-code-block__line-numbers">1</span></code></pre>',
    'html markdown',
    '```js line-numbers\na\n```',
  ],
  ['a wide picture', '<img src="/a b.png" alt="a" width="90">', 'html markdown', '![a](</a b.png> "[width: 90px]")'],
  [
    'a list as editors write it',
    '<ol start="9"><li><p>a</p><ul><li>b</li></ul></li><li><p>c</p></li></ol>',
    'html markdown',
    '9. a\n\n   - b\n10. c',
  ],
  ['a formula', '<span class="tavrik-math" title="a_b">…</span>', 'html markdown', '$$a_b$$'],
  [
    'cells that hold more than words',
    '<table><tr><td><img src="/a.png"></td></tr></table>',
    'html markdown',
    '<table><tbody><tr><td><img src="/a.png"></td></tr></tbody></table>',
  ],
])('%s', async (_case, text, types, expected) => {
  const [from, to] = types.split(' ') as [TextType, TextType]
  expect(await texts.convertRichText(text, from, to)).toBe(expected)
})

test('a type that there is not is refused, and nothing is an empty text', async () => {
  await expect(texts.convertRichText('a', 'html', 'rtf' as never)).rejects.toThrow('Editortype is missing or incorrect')
  expect(await texts.convertRichText(null, 'html', 'plain')).toBe('')
  expect(await texts.renderTextAsHTML({ text: 7, textType: 'markdown' })).toBe('')
  expect(await texts.renderTextAsHTML({ text: '<b> www.example.com' })).toContain(
    '&lt;b&gt; <a href="https://www.example.com"',
  )
})

const row = (tag: string, ...cells: string[]) => `<tr>${cells.map(cell => `<${tag}>${cell}</${tag}>`).join('')}</tr>`
test.each([
  [
    'with a head',
    row('th', 'a', 'b') + row('td', '1', 'x | y<br>z'),
    { markdown: '|a|b|\n|--- |--- |\n|1|x \\| y<br>z|\n' },
  ],
  ['with paragraphs', row('td', '<p>1</p>', '<p>x</p><p>y</p>'), { markdown: '|||\n|--- |--- |\n|1|x<br>y|\n' }],
  ['without one', row('td', '1', '2'), { markdown: '|||\n|--- |--- |\n|1|2|\n' }],
  [
    'uneven',
    row('td', '1', '2') + row('td', '1', '2', '3'),
    { error: 'All rows must have the same number of cells. Colspan is not supported.' },
  ],
  ['a head alone', row('th', 'a'), { error: 'The header must contain the same number of cells as the other rows.' }],
])('a table %s', (_case, rows, converted) => {
  const page = new DOMParser().parseFromString(`<table>${rows}</table>`, 'text/html')
  expect(convertTable(page)).toEqual(converted)
})

test('a sheet keeps its rows and columns as pure markdown, whatever its cells hold', async () => {
  const sheet = `<html><body><table>${row('td', 'Ben', '<a href="mailto:ben@example.com">ben@example.com</a>')}${row('td', 'Two<br>lines', '1')}</table></body></html>`
  expect(await texts.convertHtmlToPureMarkdown(sheet)).toBe('|||\n|--- |--- |\n|Ben|ben@example.com|\n|Two lines|1|')
})

test('pasted pictures are stored one by one; one that fails leaves a sentence', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const imageUrl = ({ fileShortId }: { fileShortId: string }) => `/files/${fileShortId}`
  const service = makeMarkdownService({
    TavrikUrlService,
    TavrikFileService: { imageUrl },
    TextfieldControlService: texts,
  } as never)
  const names: string[] = []
  const uploadFile = async (file: File) => {
    names.push(`${file.name} ${file.type} ${file.size}`)
    if (file.name === 'Image') throw new Error('no')
    return { id: 1, shortId: 'abc', fileName: 'a [b].png', mimetype: 'image/png', listId: 1 }
  }
  const source = 'x ![](data:image/gif;base64,AAAA) y ![cat](DATA:image/png;base64,AA==) ![c](/d.png)'
  const replaced = await service.uploadAndReplaceInlinedImages({ text: source, uploadFile })
  expect(names).toEqual(['cat image/png 1', 'Image image/gif 3'])
  expect(replaced).toBe('x _STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED_ y ![a \\[b\\].png](/files/abc) ![c](/d.png)')
  expect(error).toHaveBeenCalledOnce()
})
