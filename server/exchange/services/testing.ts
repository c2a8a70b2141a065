import { vi } from 'vitest'
import { openSite } from '../../links/testing'
import { makeServices } from './fakes'

export { boardId, goodToken } from './fakes'

/** The server that is started next knows the fakes. */
export async function openServices() {
  const { state, answerRequest } = makeServices()
  const site = await openSite(answerRequest)
  for (const name of ['TRELLO_KEY', 'ASANA_CLIENT', 'ASANA_SECRET', 'MSTODO_CLIENT', 'MSTODO_SECRET'])
    vi.stubEnv(`TAVRIK_${name}`, 'known')
  for (const name of ['TRELLO_ADDRESS', 'ASANA_ADDRESS', 'MSTODO_ADDRESS', 'MSTODO_LOGIN'])
    vi.stubEnv(`TAVRIK_${name}`, site)
  return { site, state }
}
