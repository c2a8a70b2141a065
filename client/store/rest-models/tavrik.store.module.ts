import { module } from '#client/core'
import { makeListModelService } from './list-model-service'
import { makeWorkspaceModelService } from './workspace-model-service'

export default module('tavrik.store')
  .factory('ListModelService', ['HttpService'], makeListModelService)
  .factory('WorkspaceModelService', ['HttpService'], makeWorkspaceModelService)
