import { expect, test } from 'vitest'
import { MultilineTextService, type SplittingStrategy } from './multiline-text'

const { getTextAndIndentationPerLine, convertTextToSubentryWrappers } = MultilineTextService

test.each<[string, string, SplittingStrategy | undefined, string[]]>([
  ['a list', '- a\n\t- b\n        + c\nmore\n', undefined, ['0 a', '1 b', '2 c\nmore']],
  ['paragraphs', 'a\nb  \n \n\n  c', undefined, ['0 a\nb', '0 c']],
  ['lines', 'a\r\n    b\r   c\n\n', 'newline', ['0 a', '1 b', '0 c']],
])('%s', (_case, text, splittingStrategy, expected) => {
  const blocks = getTextAndIndentationPerLine({ text, splittingStrategy })
  expect(blocks.map(({ text, indentation }) => `${indentation} ${text}`)).toEqual(expected)
})

test('each block becomes an entry as deep as it stood', () => {
  const keys = { listId: 7, primaryKey: 'n_text', connectedKey: 's_connected' }
  const [first, second] = convertTextToSubentryWrappers({ text: '* a\n\t* b', baseDepth: 1, ...keys })
  expect(first).toMatchObject({ targetDepth: 1, entry: { listId: 7, n_text: 'a', s_connected: true } })
  expect(second?.targetDepth).toBe(2)
  expect(second?.entry.uuid).not.toBe(first?.entry.uuid)
})
