import { defineListView } from '#client/lists'
import { viewTypes } from '#shared/views/view-types'
import { findPageTextElement } from './wiki-settings'

export default defineListView({
  type: viewTypes.WIKI,
  component: () => import('./wiki-view').then(file => file.WikiView),
  settings: () => import('./wiki-view-settings').then(file => file.WikiViewSettings),
  // The title is a text, too: a page needs another one.
  requiredFields: listElements => (findPageTextElement(listElements) ? [] : ['Textfield']),
  worksOffline: true,
  showsEntryDetails: true,
})
