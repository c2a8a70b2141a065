/*
 * Adds the field generator and the new-lists service to `mobrin.list`, and calls `init` at the
 * start because the service hears of added lists only from then on.
 */
import { module } from '#client/core'
import { makeListElementGenerator } from './element-generator'
import { makeNewListsService, newListsNeeds } from './new-lists-service'

export default module('mobrin.list')
  .factory('ListElementGenerator', ['TavrikStore'], makeListElementGenerator)
  .factory('TavrikNewListsService', newListsNeeds, makeNewListsService)
  .run(['TavrikNewListsService'], ({ TavrikNewListsService }) => TavrikNewListsService.init())
