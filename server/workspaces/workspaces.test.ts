import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import type { AskAs } from '../testing'

const readNames = async (ask: AskAs) =>
  (await ask('GET users/me/workspacesWithLists')).map(({ name, lists = [] }) =>
    [name, ...lists.map(list => list.name)].join(' '),
  )
const lookAnew = { messagetype: 'sync', modelName: 'workspaces' }

/** Mara's team with a workspace inside, and Jonas as a member of the team. */
async function openTeam() {
  const opened = await openList()
  const { ask, workspaceId } = opened
  const team = { workspaceAllId: workspaceId }
  const inner = {
    workspaceAllId: (await ask('POST workspaces', { name: 'Inner', parentWorkspaceId: workspaceId })).id,
  }
  const notes = {
    listAllId: (await ask('POST workspaces/:workspaceAllId/lists', { name: 'Notes' }, inner)).id,
  }
  const jonas = await opened.share('jonas')
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' },
    team,
  )
  return { ...opened, team, inner, notes, jonas }
}
type Team = Awaited<ReturnType<typeof openTeam>>

test('an archived workspace is closed with all in it, and brings back only what went with it', async () => {
  const { ask, team, inner, notes, list, jonas } = await openTeam()
  await ask('DELETE lists/:listAllId', list)
  await ask('DELETE workspaces/:workspaceAllId', team)
  expect([await readNames(ask), await readNames(jonas.ask)]).toEqual([[], []])
  expect(await jonas.ask('POST lists/:listAllId/entries', { uuid: createUUID() }, notes)).toMatchObject({
    error: { code: 'C2' },
  })
  expect(await ask('GET users/me/deprecated-workspaces')).toMatchObject([{ name: 'Team', lists: [] }])
  expect([await ask('GET users/me/deprecated-lists'), await jonas.ask('GET users/me/deprecated-workspaces')]).toEqual([
    [],
    [],
  ])
  expect(await ask('PUT deprecated-workspaces/:workspaceAllId/restore', inner)).toMatchObject({ error: { code: 'E3' } })
  expect(await ask('PUT deprecated-lists/:listAllId/restore', notes)).toMatchObject({ error: { code: 'E3' } })

  await ask('PUT deprecated-workspaces/:workspaceAllId/restore', team)
  expect(await readNames(jonas.ask)).toEqual(['Team', 'Inner Notes'])
  expect(await ask('GET workspaces/:workspaceAllId/deprecated-lists', team)).toMatchObject([{ name: 'Tasks' }])
})

test.each<[string, (team: Team) => Promise<unknown>, string[]]>([
  [
    'a list is closed',
    ({ ask, notes }) => ask('PUT lists/:listAllId/visibility', { visibility: 0 }, notes),
    ['Team Tasks', 'Inner'],
  ],
  [
    'a workspace is closed',
    ({ ask, inner }) => ask('PUT workspaces/:workspaceAllId/visibility', { visibility: 0 }, inner),
    ['Team Tasks'],
  ],
  [
    'a workspace goes to the top',
    ({ ask, inner }) => ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId: null }, inner),
    ['Team Tasks'],
  ],
  ['a workspace is archived', ({ ask, inner }) => ask('DELETE workspaces/:workspaceAllId', inner), ['Team Tasks']],
  [
    'a list moves away',
    async ({ ask, notes }) =>
      ask(
        'PUT lists/:listAllId/move/:workspaceAllId',
        {},
        { ...notes, workspaceAllId: (await ask('POST workspaces', { name: 'Own' })).uuid },
      ),
    ['Team Tasks', 'Inner'],
  ],
])('whoever loses sight hears of it when %s', async (_case, change, left) => {
  const team = await openTeam()
  // What was said while all this was made has gone out.
  await new Promise(resolve => setTimeout(resolve, 120))
  const { heard } = await team.listen(team.jonas.token)
  await change(team)
  await expect.poll(() => heard).toContainEqual(lookAnew)
  expect(await readNames(team.jonas.ask)).toEqual(left)
})

test('a workspace goes into none that lies in it, and at the top it stands in the order of whoever moved it', async () => {
  const { ask, team, inner } = await openTeam()
  for (const { workspaceAllId: parentWorkspaceId } of [team, inner]) {
    expect(await ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId }, team)).toMatchObject({
      error: { code: 'E3' },
    })
  }
  await ask('PUT users/me/settings', { sortedWorkspaceIds: [team.workspaceAllId, 99] })
  const { user } = await ask(
    'PUT workspaces/:workspaceAllId/move',
    { parentWorkspaceId: null, beforeAnchorId: team.workspaceAllId },
    inner,
  )
  expect(user.settings?.sortedWorkspaceIds).toEqual([team.workspaceAllId, inner.workspaceAllId, 99])
})

test('two people have one private chat, which knows their names and lets nobody else in', async () => {
  const { ask, jonas, team, share } = await openTeam()
  const mara = await ask('GET auth/currentuser')
  const chat = await ask('POST users/me/chats', { targetUserId: jonas.userId })
  const at = { workspaceAllId: chat.id }
  await ask('DELETE workspaces/:workspaceAllId', at)
  await jonas.ask('PUT users/me', { fullname: 'Jonas Berg' })
  expect(await jonas.ask('POST users/me/chats', { targetUserId: mara.id })).toMatchObject({
    id: chat.id,
    deprecated_at: null,
    privateChatUsers: [{ id: mara.id }, { fullname: 'Jonas Berg' }],
  })
  expect(await jonas.ask('GET workspaces/:workspaceAllId/lists', at)).toMatchObject([{ resourceType: 'taskList' }])
  expect(
    await ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId: team.workspaceAllId }, at),
  ).toMatchObject({ error: { code: 'E3' } })
  expect(await (await share('kenji')).ask('POST users/me/chats', { targetUserId: mara.id })).toMatchObject({
    error: { code: 'C2' },
  })
})
