/*
 * Checks that questions for several lists are gathered into one request while each caller gets the
 * outcome of its own list. The first test uses a real server and notes the names of the requests
 * sent; the second puts a stub in place of one that lacks the shared request.
 */
import { expect, test } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { openList } from '../../server/lists/testing'
import type { TavrikFetch } from '../interfaces'
import { openStore } from '../sync/testing'
import { makeAskForFields } from './ask-for-fields'

test('fields of lists that are needed at one moment come in one request, and each list answers or refuses for itself', async () => {
  const { ask, list, listId, field, share, url, workspaceId } = await openList()
  const place = { workspaceAllId: workspaceId }
  const { id: foreignId } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Private' }, place)
  const { id: otherId } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Shared' }, place)
  const elementRestrictions = { mode: 'denyList', elementIds: [field('notes').id] }
  const jonas = await share('jonas', 'listUser', { elementRestrictions })
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid: crypto.randomUUID(), userUUID: jonas.uuid, roleId: 'listUser' },
    { listAllId: otherId },
  )
  const { tavrikFetch } = await openStore({ url, token: jonas.token })
  const asked: string[] = []
  const fetchAndNote = ((name, ...given) => {
    asked.push(name)
    return tavrikFetch(name, ...given)
  }) as TavrikFetch
  const fields = makeAskForFields({ tavrikFetch: fetchAndNote })

  const load = async (listAllId: number, delay: number) => {
    // The lists are ready after 0, 10 and 5 ms. The first question has to wait for the others
    // still preparing, or it would go out alone.
    await fields.prepare(() => new Promise(resolve => setTimeout(resolve, delay)))
    return fields.ask(listAllId)
  }
  const [own, other, foreign] = await Promise.allSettled([load(listId, 0), load(otherId, 10), load(foreignId, 5)])
  expect(own).toEqual({ status: 'fulfilled', value: await jonas.ask('GET lists/:listAllId/elements', list) })
  expect(JSON.stringify(own)).not.toContain(field('notes').uuid)
  expect(other).toEqual({
    status: 'fulfilled',
    value: await ask('GET lists/:listAllId/elements', { listAllId: otherId }),
  })
  expect(foreign).toMatchObject({ status: 'rejected', reason: { key: 'NOT_FOUND' } })
  // Three questions, two requests: the shared answer leaves out the list Jonas may not see, so
  // that one is asked for again alone, which yields its NOT_FOUND.
  expect(asked).toEqual(['POST multiple-lists/elements', 'GET lists/:listAllId/elements'])
})

test('a server that does not know the request for many lists is asked for each', async () => {
  const older = (async (name: string, { listAllId }: { listAllId: number }) => {
    // This refusal is taken as "request unknown", so both lists are then asked for one by one.
    if (name === 'POST multiple-lists/elements') throw new TavrikError('NOT_FOUND')
    return [{ listId: listAllId }]
  }) as unknown as TavrikFetch
  const { ask } = makeAskForFields({ tavrikFetch: older })
  expect(await Promise.all([ask(1), ask(2)])).toEqual([[{ listId: 1 }], [{ listId: 2 }]])
})
