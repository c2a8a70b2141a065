/** How many messages a chat of 10,000 keeps in the page, and how much of a long list of chats a new message renders. */
import { chunk } from 'es-toolkit'
import type { Page } from 'playwright'
import { createUUID } from '#shared/utils/random'
import { accounts } from '../server/accounts'
import { openCallCounts } from './calls'
import type { Figure } from './measure'
import { isIdle, openApp, until } from './reads/app'

export default async function chat(): Promise<Figure[]> {
  const app = await openApp()
  const { act, runtime, port, token } = app
  const people = accounts(runtime)
  const [mara, jonas] = [token, people.signInSample('jonas')].map(each => people.findCaller(each)?.user)
  const team = (await act('CREATE_WORKSPACE', {}, { name: 'Team' })) as { id: number }
  await act('CREATE_WORKSPACE_ACCESS', { workspaceId: team.id }, { uuid: createUUID(), userUUID: jonas?.uuid })
  const opened = await fetch(`http://localhost:${port}/api/v1/users/me/chats`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ targetUserId: jonas?.id }),
  })
  const { id: workspaceId, shortId } = (await opened.json()) as { id: number; shortId: string }
  const uuids = Array.from({ length: 10_000 }, createUUID)
  for (const some of chunk(uuids, 500))
    await runtime.writeAs({ user: mara })(({ act }) => {
      for (const uuid of some) act('CREATE_WORKSPACE_COMMENT', { workspaceId, uuid }, { message: `About ${uuid}` })
      return { result: null }
    })

  const address = `http://localhost:${port}/w/${shortId}`
  const hit = uuids[5000]
  const countMessages = (page: Page) => page.locator('.tavrik-chat__messages [activity-uuid]').count()
  const most = await app.visit(async page => {
    await page.goto(`${address}?activity=${hit}`)
    await until(() => page.getByText(`About ${hit}`).isVisible())
    let most = 0
    for (let look = 0; look < 50; look++) {
      most = Math.max(most, await countMessages(page))
      await page.waitForTimeout(100)
    }
    return most
  })

  for (let count = 0; count < 500; count++)
    await act('CREATE_LIST', {}, { name: `Chat ${count}`, resourceType: 'database', workspaceId: team.id })
  const chats = (page: Page) => page.locator('.tavrik-chat-list__row')
  const rendered = await app.visit(async page => {
    await page.goto(address)
    await until(async () => (await chats(page).count()) > 10)
    await until(() => isIdle(page))
    await page.waitForTimeout(5000)
    const takeCalls = await openCallCounts(await page.context().newCDPSession(page), 'tavrik-chat-list__row')
    await takeCalls()
    const write = runtime.actAs({ user: jonas })
    await write('CREATE_WORKSPACE_COMMENT', { workspaceId: team.id, uuid: createUUID() }, { message: 'Something new' })
    await until(() => chats(page).filter({ hasText: 'Something new' }).isVisible())
    await page.waitForTimeout(3000)
    const rendered = await takeCalls()
    if (!rendered) throw new Error('No row was rendered, so the wrong function was watched')
    return rendered
  })
  await app.close()
  return [
    { name: 'rows-at-hit', value: most },
    { name: 'rows-rendered', value: rendered },
  ]
}
