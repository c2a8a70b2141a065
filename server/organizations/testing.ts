/**
 * Mara's list of tasks in her organization, where Jonas is a member. He is in the group Print, and that in the group
 * Design.
 */
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'

export async function openOrganization(settings?: Parameters<typeof openList>[0]) {
  const opened = await openList(settings)
  const { ask, share } = opened
  const mara = await ask('GET auth/currentuser')
  const organization = { organizationId: mara.organizationId as number }
  const jonas = await share('jonas')
  await ask('POST organizations/:organizationId/members', { userUUID: jonas.uuid }, organization)
  const add = async (name: string) =>
    (await ask('POST organizations/:organizationId/groups', { uuid: createUUID(), name }, organization)).group
  const design = await add('Design')
  const print = await add('Print')
  await ask('PUT organizations/:organizationId/groups/:id/users/:userId', {
    ...organization,
    id: print.id,
    userId: jonas.userId,
  })
  await ask('PUT organizations/:organizationId/groups/:id/subgroups/:subgroupId', {
    ...organization,
    id: design.id,
    subgroupId: print.id,
  })
  return { ...opened, mara, organization, jonas, design, print }
}
