/*
 * Sets out four document actions as test cases: who may do them, whether a device shows them
 * offline, and how to prepare them. Each prepare first makes a fresh document under the world's
 * workspace, then returns the identifiers and payload to send and a `look` that reads the outcome
 * as plain text. The version cases build on each other: planVersion makes just the document, and
 * addVersion also stores the version that renaming and deprecating need.
 */
import { toBase64 } from '#shared/documents/base64'
import { openText } from '#shared/documents/testing'
import { createUUID } from '#shared/utils/random'
import { admins, defineCases } from './cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

async function addDocument({ act, workspaceId: parentWorkspaceId }: ActionWorld): Promise<number> {
  const id = (await act('CREATE_WORKSPACE', {}, { name: 'Minutes', resourceType: 'document', parentWorkspaceId })).id
  await act('UPDATE_WORKSPACE_VISIBILITY', { id }, { visibility: 1 })
  return id
}
const written = () => toBase64(openText().addLine('Agenda'))

async function planVersion(world: ActionWorld) {
  const workspaceId = await addDocument(world)
  // Opens each snapshot and shows its text, so the look doesn't depend on how the bytes are
  // encoded.
  const look = async (device: Device) =>
    (await device.load('DOCUMENT_VERSIONS_PER_WORKSPACE', 'load', { workspaceId })).map(({ name, snapshot }) => [
      name,
      openText(snapshot).getText(),
    ])
  return { identifiers: { workspaceId, uuid: createUUID() }, payload: { snapshot: written() }, look }
}
async function addVersion(world: ActionWorld) {
  const planned = await planVersion(world)
  await world.act('CREATE_DOCUMENT_VERSION', planned.identifiers, planned.payload)
  // The identifiers still name the version just stored. The payload that created it is emptied, as
  // deprecating sends nothing.
  return { ...planned, payload: {} }
}
const waits = { allowed: admins, offline: 'refused', canBeUndone: false } as const

export default defineCases({
  UPDATE_DOCUMENT: {
    ...waits,
    offline: 'shown',
    async prepare(world) {
      const identifiers = { workspaceId: await addDocument(world) }
      return {
        identifiers,
        payload: { update: written() },
        look: async device => (await device.command('getDocument', identifiers)).text,
      }
    },
  },
  CREATE_DOCUMENT_VERSION: { ...waits, prepare: planVersion },
  UPDATE_DOCUMENT_VERSION: {
    ...waits,
    // The new payload has to come after the spread, or the empty one from addVersion would win.
    prepare: async world => ({ ...(await addVersion(world)), payload: { name: 'First draft' } }),
  },
  DEPRECATE_DOCUMENT_VERSION: { ...waits, prepare: addVersion },
})
