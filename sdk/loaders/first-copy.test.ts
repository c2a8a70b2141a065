import { expect, test, vi } from 'vitest'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import { awaitFirstCopy } from './first-copy'

test('all who need a part of the first copy share one run, and ask again only where it brought nothing', async () => {
  const parts = new Set<string>()
  const changes = ChangeCallbackMixin()
  const ends: (() => void)[] = []
  const command = vi.fn(() => new Promise<void>(resolve => ends.push(resolve)))
  const store = { optimisticState: { onChange: changes.onChange }, command } as never
  const waitFor = (part: string) => awaitFirstCopy(store, () => parts.has(part))
  function bring(part: string): void {
    parts.add(part)
    changes.triggerChange()
  }

  const lists = waitFor('lists')
  const tags = waitFor('tags')
  bring('lists')
  await lists
  expect(command).toHaveBeenCalledOnce()
  ends[0]?.()
  await vi.waitFor(() => expect(command).toHaveBeenCalledTimes(2))
  bring('tags')
  await tags
  await waitFor('tags')
  expect(command).toHaveBeenCalledTimes(2)
})
