import { module } from '#client/core'
import { makeMSTeamsService, msTeamsNeeds } from './ms-teams-service'

export default module('tavrik.integrations.msteams').factory('MSTeamsService', msTeamsNeeds, makeMSTeamsService)
