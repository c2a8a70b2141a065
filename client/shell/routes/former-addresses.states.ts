/** Addresses of earlier releases. They stand in mails and on other sites, and lead where their content is now. */
import { states } from '#contract/define'
import { defineStates, type StateScreen } from './states'

const formerAddresses = states({
  'list-redirect-legacy': { url: '/collections-redirect/:listShortId?hide&iframesource' },
  'list-view-legacy': { url: '/collections/:listShortId/views/:v?hide&iframesource&dockLeft&dockRight' },
  'entry-redirect-legacy': { url: '/collections/:listShortId/entries/:entryAllId' },
  'list-view-entry-legacy': { url: '/collections/:listShortId/views/:v/entries/:entryAllId' },
  'user-assignments-entry-legacy': { url: '/my-team/entries/:listShortId/:entryAllId?assignedToUserId' },
  'user-calendar-entry-legacy': { url: '/calendar/entries/:listShortId/:entryAllId' },
  'user-favorites-entry-legacy': { url: '/my-favorites/entries/:listShortId/:entryAllId?filterByTagId' },
})
const leadsTo = (state: string): StateScreen => ({ redirectTo: ({ params }) => ({ state, params }) })

export default defineStates(formerAddresses, {
  'list-redirect-legacy': leadsTo('list'),
  'list-view-legacy': leadsTo('list'),
  'entry-redirect-legacy': leadsTo('list.entry'),
  'list-view-entry-legacy': leadsTo('list.entry'),
  'user-assignments-entry-legacy': leadsTo('userAssignments.entry'),
  'user-calendar-entry-legacy': leadsTo('userCalendar.entry'),
  'user-favorites-entry-legacy': leadsTo('userTags.entry'),
})

declare module '#contract/define' {
  interface States extends FormerAddresses {}
}
type FormerAddresses = typeof formerAddresses
