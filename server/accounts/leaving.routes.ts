import { findUnsettledPlaces } from '../organizations/succession'
import { defineRoutes } from '../routes'
import { readPersonalData } from './personal-data'

export default defineRoutes({
  'GET users/me/unsettled-places': ({ database, user }) => findUnsettledPlaces(database, user.id),
  'GET users/me/personal-data': readPersonalData,
})
