/** Example bodies whose form the contract leaves open: free keys, and values that only the server knows. */
import { thirdPartyFileProviders } from '#shared/constants/data-model/connections'
import { viewTypes } from '#shared/views/view-types'
import type { DocumentedName } from './titles'

const uuid = '3f0e8c1a-52b4-4d0f-9a55-8f6f4f7f2a10'
/** An entry names its values by the uuids of the elements. */
const title = '1f3c9c52-6c0b-4b44-8c54-6a0e9b4e7d01_text'
const entry = { uuid, [title]: 'Write the brief' }
const filter = { AND: { TERMS: [{ elementId: 5, modus: 'contains', text: 'brief' }] } }
/** The permission is that which `GET connections/:provider/calendars` was asked with. */
const calendar = {
  provider: 'google',
  refreshToken: uuid,
  calendarId: 'team@example.org',
  calendarName: 'Team',
  fromDate: '2027-03-15T00:00:00.000Z',
}

export const bodies: { readonly [Name in DocumentedName]?: unknown } = {
  'POST lists/:listAllId/accesses': { uuid, userUUID: uuid, roleId: 'listUser' },
  'PUT lists/:listAllId/accesses/:accessAllId': { roleId: 'listAdmin' },
  'PUT lists/:listAllId/publish': { roleId: 'readOnlyListUser' },
  'POST workspaces/:workspaceAllId/accesses': { uuid, userUUID: uuid, roleId: 'workspaceUser' },
  'PUT workspaces/:workspaceAllId/accesses/:accessAllId': { roleId: 'workspaceAdmin' },
  'POST workspaces/:workspaceAllId/lists': { uuid, name: 'Spring campaign', resourceType: 'taskList' },
  'POST lists/:listAllId/elements': [{ uuid, name: 'Budget', elementcategory: 3 }],
  'POST lists/:listAllId/entries': entry,
  'POST lists/:listAllId/entries-bulk': [entry],
  'POST lists/:listAllId/forms/:viewAllId/entries': entry,
  'PUT lists/:listAllId/entries/:entryAllId': { [title]: 'Write and send the brief' },
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries': entry,
  'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries-bulk': [{ entry }],
  'POST lists/:listAllId/entries/filter': { filter, limit: 20, skip: 0 },
  'POST lists/:listAllId/elements/:elementAllId/fileLinks': {
    files: [{ fileUrl: 'https://example.org/plan.pdf', fileName: 'plan.pdf', provider: thirdPartyFileProviders.LINK }],
  },
  'PUT users/me/background': { deviceType: 'desktop', backgroundId: 5 },
  'POST users/me/lists/:listAllId/email-address': { hash: '5k2m9q' },
  'POST lists/:listAllId/connections/calendar': { ...calendar, titleElementId: 5, dateElementId: 6 },
  'POST workspaces/:workspaceAllId/connections/calendar': { ...calendar, listPrototype: { name: 'Team calendar' } },
  'POST lists/:listAllId/views': { uuid, name: 'By stage', type: viewTypes.TABLE },
  'PUT lists/:listAllId/views/:viewAllId': { name: 'By month', description: 'What is due when', isPublic: true },
}
