import { module } from '#client/core'
import { makeSourceSelectionService, sourceSelectionNeeds } from './sources/source-selection-service'
import { makeVirtualElementsService, virtualElementsNeeds } from './virtual/virtual-elements-service'

export default module('tavrik.personalViews', { requires: ['mobrin.utils'] })
  .factory('VirtualElementsService', virtualElementsNeeds, makeVirtualElementsService)
  .factory('UserViewSourceSelectionService', sourceSelectionNeeds, makeSourceSelectionService)
