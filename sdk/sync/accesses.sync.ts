import type { Access } from '#contract/accesses'
import { setAccesses, takeRecipients } from '../storage/people'
import { askForAccesses } from '../transport/accesses'
import { defineReplicas, type Replica, wholeKind } from './replicas'
import type { ListSubject, WorkspaceSubject } from './subjects'

async function load({
  ask,
  subject,
  writeShared,
}: Replica<ListSubject> | Replica<WorkspaceSubject>): Promise<readonly Access[]> {
  const { accesses, ...recipients } = await askForAccesses(ask, subject)
  await writeShared(step => takeRecipients(step, recipients))
  return accesses
}

export default defineReplicas({
  person: {
    accesses: {
      times: ['accesses'],
      update: ({ command }) =>
        Promise.all([
          command('syncAccesses', { skipSynchronizationOfResourcesForAccesses: true }),
          command('syncOrganizations', undefined),
        ]),
    },
  },
  list: {
    accesses: wholeKind<ListSubject, readonly Access[]>({
      time: 'listAccesses',
      mark: 'nextListAccessesWatermark',
      resource: 'ACCESSES_PER_LIST',
      load,
      take: setAccesses,
    }),
  },
  workspace: {
    accesses: wholeKind<WorkspaceSubject, readonly Access[]>({
      time: 'accesses',
      mark: 'nextWorkspaceAccessesWatermark',
      resource: 'ACCESSES_PER_WORKSPACE',
      load,
      take: setAccesses,
    }),
  },
})
