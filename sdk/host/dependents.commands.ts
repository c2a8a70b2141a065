import { defineCommands } from '../interfaces'

export default defineCommands(({ tavrikFetch }) => ({
  findDependents: params => tavrikFetch('POST multiple-lists/dependents', params),
}))
