import { definePlaces, whole } from './places'

export default definePlaces({
  USER_RESOURCES_SYNC_TIMESTAMPS: whole('USER_RESOURCES_SYNC_TIMESTAMPS', { as: 'value', key: () => 'user-resources-sync-timestamps' }),
})
