import { module } from '#client/core'
import { makeChartService } from './charts/chart-service'
import { makeOrganizationService, makeOrganizationsState } from './organizations/organization-service'
import { makeRegistrationsService } from './registrations/registrations-service'

export default module('tavrik.admin')
  .factory('AdminChartService', [], makeChartService)
  .factory('AdminOrganizationService', ['HttpService', 'ToastService'], makeOrganizationService)
  .factory('AdminOrganizationsState', ['AdminOrganizationService'], makeOrganizationsState)
  .factory('AdminRegistrationsService', ['SharedAppLogic', 'TavrikUrlService'], makeRegistrationsService)
