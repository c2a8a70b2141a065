import { defineRoutes } from '../routes'
import { findDependents } from './dependents'

export default defineRoutes({
  'POST multiple-lists/dependents': ({ body, ...from }) => findDependents(from, body.listIds as number[]),
})
