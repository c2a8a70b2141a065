import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ObservableValue, Scope, TavrikChangeCallbackMixin } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { makeAutoSynchronizationLogic } from './auto-synchronization'

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

/** Plays the steps, a number being so many seconds, and answers with what the store was asked, and in which second. */
async function play(open: 'list' | 'kept list' | 'workspace' | 'kept workspace', steps: string): Promise<string[]> {
  const isKept = open.startsWith('kept')
  const asked: string[] = []
  const losses = TavrikChangeCallbackMixin()
  const reconnects = TavrikChangeCallbackMixin()
  const outdated = TavrikChangeCallbackMixin<{ listId: number }>()
  const checks = TavrikChangeCallbackMixin<{ onLine: boolean }>()
  const isPaused$ = ObservableValue(false)
  let answer = async () => {}
  const note = (what: string) => asked.push(`${Date.now() / 1000}: ${what}`) && answer()
  const TavrikStore = {
    onConnectionChanged: checks.onChange,
    onReconnectFailed: losses.onChange,
    onReconnectSucceeded: reconnects.onChange,
    getListSynchronization: async () => (isKept ? {} : undefined),
    isListAvailableOffline: async () => isKept,
    isWorkspaceAvailableOffline: async () => isKept,
    triggerListSynchronization: () => note('list'),
    triggerWorkspaceSynchronization: () => note('workspace'),
    getEntriesFollowedSince: (listId: number) => (listId === 9 ? 1000 : undefined),
    updateRecentlyChangedResourcesOfList: ({ listId, fromDate }: { listId: number; fromDate: string }) =>
      note(`${listId === 9 ? 'shown list ' : ''}since ${Date.parse(fromDate) / 1000}`),
  }
  const ApplicationEventBus = {
    on: (name: string, listener: () => void) => (name.includes('entries') ? outdated.onChange(listener) : () => {}),
  }
  const start = makeAutoSynchronizationLogic({
    TavrikStore,
    ApplicationEventBus,
    mobileAppIsPaused$: isPaused$,
    PageScope: new Scope('page'),
  } as never)
  const stop = start({ workspace: { id: 3 }, list: open.endsWith('list') ? { id: 7 } : undefined })

  const answerBy = (next: typeof answer) => () => {
    answer = next
  }
  const actions: Record<string, () => unknown> = {
    lost: () => losses.triggerChange(),
    back: () => reconnects.triggerChange(),
    answers: () => checks.triggerChange({ onLine: true }),
    pause: () => isPaused$.setValue(true),
    resume: () => isPaused$.setValue(false),
    changed: () => outdated.triggerChange({ listId: 7 }),
    elsewhere: () => outdated.triggerChange({ listId: 8 }),
    shown: () => outdated.triggerChange({ listId: 9 }),
    offline: answerBy(() => Promise.reject(new TavrikError('NOT_AVAILABLE_OFFLINE'))),
    failing: answerBy(() => Promise.reject(new Error('No answer'))),
    slow: answerBy(() => new Promise(resolve => setTimeout(resolve, 5000))),
    working: answerBy(async () => {}),
    stop,
  }
  for (const step of ['0', ...steps.split(' '), '200']) {
    actions[step]?.()
    await vi.advanceTimersByTimeAsync((Number(step) || 0) * 1000)
  }
  return asked
}

test.each([
  ['nothing was missed', 'list', 'back elsewhere', []],
  ['the first loss counts', 'list', '1 lost 1 lost 1 back', ['3: since 1']],
  ['a pause is a loss', 'list', '1 pause 4 resume', ['5: since 1']],
  ['losses in a row', 'list', 'lost 1 back 9 lost 1 back 9 lost 1 back', ['1: since 0', '81: since 10']],
  ['a loss while it catches up', 'list', 'slow lost 1 back 1 lost 9 back', ['1: since 0', '71: since 2']],
  ['a catch-up that fails', 'list', 'failing lost 1 back 70 working lost back', ['1: since 0', '71: since 0']],
  ['a burst of changes', 'list', '1 changed changed 1 changed changed changed', ['1: since 0', '3: since 1']],
  [
    'an update that fails',
    'list',
    '1 failing changed 5 working changed 5 changed',
    ['1: since 0', '6: since 0', '11: since 6'],
  ],
  ['an update that is lost', 'list', '1 failing changed 5 working answers 5 answers', ['1: since 0', '6: since 0']],
  [
    'stopped while runs wait',
    'list',
    'lost back changed 1 lost back changed stop lost back changed',
    ['0: since 0', '0: since 0'],
  ],
  ['a copy is synchronised', 'kept list', 'changed lost 1 back', ['0: list', '1: list']],
  ['a workspace too', 'kept workspace', 'lost 1 back', ['0: workspace', '1: workspace']],
  ['a workspace without a copy', 'workspace', 'changed lost 1 back', []],
  [
    'a list behind a dashboard',
    'workspace',
    '3 shown shown 1 shown',
    ['3: shown list since 1', '5: shown list since 3'],
  ],
  [
    'the same without an answer',
    'workspace',
    '3 offline shown 5 working answers',
    ['3: shown list since 1', '8: shown list since 1'],
  ],
] as const)('%s', async (_case, open, steps, asked) => expect(await play(open, steps)).toEqual(asked))
