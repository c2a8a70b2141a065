import { defineStorage, whole } from './layout'

export default defineStorage({
  USER_RESOURCES_SYNC_TIMESTAMPS: whole('USER_RESOURCES_SYNC_TIMESTAMPS', {
    as: 'value',
    key: () => 'user-resources-sync-timestamps',
  }),
  UNHEARD_ERRORS: whole('UNHEARD_ERRORS', { as: 'value', key: () => 'unheard-errors' }),
})
