import { expect, test } from 'vitest'
import { writeNodes } from './write-pdf'

test.each([
  ['painted words', '<span style="color: rgba(255, 0, 16, 1);">Now</span>', { text: 'Now', color: '#ff0010' }],
  ['a marked passage', '<span style="background-color: #ff0;">Now</span>', { text: 'Now', background: '#ffff00' }],
  [
    'a formula as it was written',
    '<span class="tavrik-math" title="\\frac{1}{2}"><span class="katex"><span>2</span><span>1</span></span></span>',
    { text: '\\frac{1}{2}' },
  ],
])('paper shows %s', (_case, html, expected) => {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  expect(writeNodes(body.childNodes, {}, new Map())).toMatchObject([{ text: [expected] }])
})
