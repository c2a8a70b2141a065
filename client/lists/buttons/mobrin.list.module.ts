import { carryOut, module } from '#client/core'
import { makeRecentListsService } from './recent-lists-service'

export default module('mobrin.list')
  .factory('TavrikRecentListsService', ['AuthenticationService', 'WorkspacesAndListsLiveCache'], makeRecentListsService)
  .run(['ApplicationEventBus', 'Injector'], ({ ApplicationEventBus, Injector }) => {
    ApplicationEventBus.on('tavrik-list-opened', opened =>
      carryOut(Injector.get('TavrikRecentListsService').setMostRecentList(opened)),
    )
  })
