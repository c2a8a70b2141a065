import { module } from '#client/core'
import { currentNotebookNeeds, makeCurrentNotebookService } from './services/current-notebook'
import { entriesServiceNeeds, makeEntriesService } from './services/entries-service'
import { makeOutlineService, outlineServiceNeeds } from './services/outline-service'
import { makeDockedSidebarService, makePageExpirationService, makeSearchService } from './services/small-services'
import { makeTypingAheadService } from './services/typing-ahead'

export default module('tavrik.quillbrook')
  .factory('QuillbrookCurrentNotebookService', currentNotebookNeeds, makeCurrentNotebookService)
  .factory('QuillbrookEntriesService', entriesServiceNeeds, makeEntriesService)
  .factory('OutlineService', outlineServiceNeeds, makeOutlineService)
  .factory(
    'QuillbrookDockedSidebarService',
    ['QuillbrookCurrentNotebookService', 'TavrikUrlService'],
    makeDockedSidebarService,
  )
  .factory('QuillbrookPageExpirationService', ['TavrikStore', 'QuillbrookEntriesService'], makePageExpirationService)
  .factory('QuillbrookSearchService', ['QuillbrookCurrentNotebookService'], makeSearchService)
  .factory('QuillbrookTypingAheadService', [], makeTypingAheadService)
