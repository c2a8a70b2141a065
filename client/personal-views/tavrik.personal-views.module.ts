import { carryOut, module } from '#client/core'
import { icalNeeds, makeICalService } from './calendar/ical-service'
import { entryMarksNeeds, makeEntryMarksService } from './lists/entry-marks-service'
import { makeRecentEntriesService, recentEntriesNeeds } from './recent/recent-entries-service'
import { makeSourceSelectionService, sourceSelectionNeeds } from './sources/source-selection-service'
import { makeVirtualElementsService, virtualElementsNeeds } from './virtual/virtual-elements-service'

export default module('tavrik.personalViews', { requires: ['mobrin.utils'] })
  .factory('VirtualElementsService', virtualElementsNeeds, makeVirtualElementsService)
  .factory('UserViewSourceSelectionService', sourceSelectionNeeds, makeSourceSelectionService)
  .factory('ICalService', icalNeeds, makeICalService)
  .factory('EntryMarksService', entryMarksNeeds, makeEntryMarksService)
  .factory('TavrikRecentListEntriesService', recentEntriesNeeds, makeRecentEntriesService)
  .run(['ApplicationEventBus', 'Injector'], ({ ApplicationEventBus, Injector }) => {
    ApplicationEventBus.on('tavrik-entry-opened', ({ listEntry }) => {
      carryOut(Injector.get('TavrikRecentListEntriesService').setMostRecentListEntry(listEntry))
    })
  })
