import { expect, test } from 'vitest'
import { buildListEmailAddress } from './list-email'

test('a list is written to where its environment receives mails', () => {
  const list = { creator: 'mara', listId: 7, hash: 'h4sh', domains: { production: 'in.example.org' } }
  expect(buildListEmailAddress({ ...list, env: 'production', assignee: 'jonas' })).toBe(
    'mara.jonas.7.h4sh@in.example.org',
  )
  expect(buildListEmailAddress(list)).toBe('mara.7.h4sh@lists.development.tavrik.example')
})
