import { expect, test } from 'vitest'
import { isReloadDue, type LoadEvent, type LoadState, nextLoadState } from './entry-load-state'

const courses: Record<string, { events: LoadEvent[]; at: LoadState['at']; isDue?: true }> = {
  'a short list': { events: ['begin', 'complete'], at: 'loaded' },
  'a long list': { events: ['begin', 'firstPage'], at: 'loadingMore' },
  'all of a long list': { events: ['begin', 'firstPage', 'complete'], at: 'loaded' },
  'the first page fails: it is asked for again': { events: ['begin', 'failure', 'begin'], at: 'loadingFirstPage' },
  'later pages fail: all are loaded anew': { events: ['begin', 'firstPage', 'failure'], at: 'loaded', isDue: true },
  'that fails, too: somebody has to ask': {
    events: ['begin', 'firstPage', 'failure', 'begin', 'failure'],
    at: 'loaded',
  },
  'outdated at rest': { events: ['begin', 'complete', 'outdated'], at: 'loaded', isDue: true },
  'outdated during a load, which ends first': { events: ['begin', 'outdated', 'firstPage'], at: 'loadingMore' },
  'outdated during a load that has ended': {
    events: ['begin', 'outdated', 'firstPage', 'complete'],
    at: 'loaded',
    isDue: true,
  },
  'outdated during a first page that fails': { events: ['begin', 'outdated', 'failure'], at: 'unloaded', isDue: true },
  'a reload makes up for all before it': { events: ['begin', 'outdated', 'complete', 'begin'], at: 'reloading' },
  'outdated again during a reload': {
    events: ['begin', 'complete', 'begin', 'outdated', 'complete'],
    at: 'loaded',
    isDue: true,
  },
}
test.each(Object.entries(courses))('%s', (_what, { events, at, isDue = false }) => {
  const state = events.reduce(nextLoadState, { at: 'unloaded', isOutdated: false })
  expect([state.at, isReloadDue(state)]).toEqual([at, isDue])
})
