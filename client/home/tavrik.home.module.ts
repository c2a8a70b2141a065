import { module } from '#client/core'
import { homeScreenNeeds, makeHomeScreenService } from './home-screen-service'
import { makeMobileHomeScreenService } from './phone/mobile-home-screen-service'

export default module('tavrik.home', { requires: ['mobrin.authentication'] })
  .factory('HomeScreenService', homeScreenNeeds, makeHomeScreenService)
  .factory('MobileHomeScreenService', [], makeMobileHomeScreenService)
