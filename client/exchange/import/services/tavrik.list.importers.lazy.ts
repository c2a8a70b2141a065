import { module } from '#client/core'
import { asanaNeeds, makeAsanaService } from './asana-service'
import { makeMSTodoService, msTodoNeeds } from './ms-todo-service'
import { makeTrelloService, trelloNeeds } from './trello-service'
import { makeWunderlistService, wunderlistNeeds } from './wunderlist-service'

export default module('tavrik.list.importers')
  .factory('TrelloService', trelloNeeds, makeTrelloService)
  .factory('AsanaService', asanaNeeds, makeAsanaService)
  .factory('MSTodoService', msTodoNeeds, makeMSTodoService)
  .factory('WunderlistService', wunderlistNeeds, makeWunderlistService)
