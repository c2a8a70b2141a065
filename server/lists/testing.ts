/** A list of tasks on a server of its own, for tests. Mara owns it. */
import type { FieldTypeName } from '#shared/elements/element-categories'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import type { SampleName } from '../accounts/samples'
import { type AskAs, startServer } from '../testing'

export async function openList(settings?: Parameters<typeof startServer>[0]) {
  const server = await startServer(settings)
  const ask = server.signIn()
  const workspaceId = (await ask('POST workspaces', { name: 'Team' })).id
  const listId = (
    await ask(
      'POST workspaces/:workspaceAllId/lists',
      { name: 'Tasks', resourceType: 'taskList' },
      { workspaceAllId: workspaceId },
    )
  ).id
  const list = { listAllId: listId }
  const elements = await ask('GET lists/:listAllId/elements', list)
  const field = (role: string) =>
    elements.find(({ resourceRole }) => resourceRole === role) as (typeof elements)[number]

  return {
    ...server,
    ask,
    workspaceId,
    listId,
    list,
    field,
    /** The ids of "To do", "In progress" and "Done". */
    stages: field('stage').elementData?.predefinedCategories?.flatMap(({ id }) => id ?? []) as [number, number, number],
    async addField(type: FieldTypeName, elementData?: object, askAs: AskAs = ask) {
      const uuid = createUUID()
      const fields = await askAs(
        'POST lists/:listAllId/elements',
        [{ uuid, name: type, elementcategory: elementcategoriesByName[type].id, elementData }],
        list,
      )
      return fields.find(element => element.uuid === uuid) as (typeof elements)[number]
    },
    /** Somebody else, who gets this role on the list. */
    async share(
      name: SampleName,
      roleId?: string,
      restrictions: object = {},
    ): Promise<{ ask: AskAs; accessUuid: string; uuid: string; userId: number; token: string }> {
      const token = server.signInSample(name)
      const askAs = server.signIn(token)
      const user = await askAs('GET auth/currentuser')
      const accessUuid = createUUID()
      if (roleId)
        await ask(
          'POST lists/:listAllId/accesses',
          { uuid: accessUuid, userUUID: user.uuid, roleId, ...restrictions },
          list,
        )
      return { ask: askAs, accessUuid, uuid: user.uuid, userId: user.id, token }
    },
  }
}
