import { expect, test } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { actDivisibly } from './divisible'

test('many actions come in parts with others in between, and one that is refused takes nobody along', async () => {
  const asked = Array.from({ length: 250 }, (_, number) => ({
    uuid: `${number}`,
    action: 'DEPRECATE_LIST_COMMENT' as const,
    identifiers: { listId: 1, uuid: createUUID() },
    payload: {},
  }))
  const done: string[] = []
  const heard: number[] = []
  // It throws before it notes anything down, so a refused group leaves no trace in `done`.
  const actTogether = async (_: unknown, some: readonly { uuid?: string }[]) => {
    if (some.some(({ uuid }) => uuid === '120')) throw new TavrikError('FORBIDDEN')
    done.push(...some.map(({ uuid }) => String(uuid)))
    return []
  }
  const others = setInterval(() => heard.push(done.length), 0)
  const { refused } = await actDivisibly({ actTogether }, {} as never, asked)
  clearInterval(others)
  expect(refused.map(({ uuid }) => uuid)).toEqual(['120'])
  expect(done).toEqual(asked.flatMap(({ uuid }) => (uuid === '120' ? [] : uuid)))
  // Exactly 100 can only be seen in the pause after the first part.
  expect(heard).toContain(100)
})
