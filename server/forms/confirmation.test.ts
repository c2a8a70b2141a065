import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import type { ListView } from '#contract/views'
import { writeConfirmation } from './confirmation'

test('markdown in a mail is read only as long as nobody has to wait for it', async () => {
  const write = async (text: string) => {
    const form = { settings: { successPage: { title: 'Thanks', text, textType: 'markdown' } } } as unknown as ListView
    return (await writeConfirmation({ form, pages: [], entry: {} as ListEntry, author: {} as User })).html
  }
  expect(await write('**Soon**')).toContain('<strong>Soon</strong>')
  expect(await write(`${'> '.repeat(100)}${'a\n'.repeat(1_900_000)}`)).toContain('&gt; &gt;')
})
