import { module } from '#client/core'
import { homeScreenNeeds, makeHomeScreenService } from './home-screen-service'

export default module('tavrik.home', { requires: ['mobrin.authentication'] }).factory(
  'HomeScreenService',
  homeScreenNeeds,
  makeHomeScreenService,
)
