import { expect, onTestFinished, test, vi } from 'vitest'
import { filterListEntries } from '#shared/filters/filter-entries'
import { log, silenceOthers } from './log'

test('the log holds what went wrong inside, and nothing of what anybody has sent', () => {
  const { warn, error } = console
  onTestFinished(() => void Object.assign(console, { warn, error }))
  const written = vi.fn()
  Object.assign(console, { warn: written, error: written })
  silenceOthers()
  const filter = { AND: { 'x\nForged line': {} } } as object
  filterListEntries({ listEntries: [{}], filter: { ...filter, OR: { TERMS: [{}] } }, listElementsByUuid: {} })
  console.error('Sent from outside')
  log('Mails', new Error('No connection'))
  log('Mails', 'a text')
  expect(written.mock.calls.map(([text]) => text.split('\n')[0])).toEqual([
    'Mails: Error: No connection',
    'Mails: string',
  ])
})
