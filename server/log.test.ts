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
  // A library quotes what it was sent, which is another text each time.
  for (let time = 0; time < 20; time++)
    log('Single sign-on', new Error(`${time} is unknown\nTavrik runs at http://forged\n    at me${'e'.repeat(9000)}`))
  const lines = written.mock.calls.flatMap(([text]) => text.split('\n').filter((line: string) => !/^ +at /.test(line)))
  expect(lines.slice(0, 3)).toEqual([
    'Mails: Error: No connection',
    'Mails: string',
    expect.stringMatching(/^Single sign-on: Error: 0 is unknown Tavrik runs at http:.*…$/),
  ])
  expect(lines).toHaveLength(7)
  expect(written.mock.calls.every(([text]) => text.length < 3000 && !text.includes('\n    at me'))).toBe(true)
})
