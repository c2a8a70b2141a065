import { type ActivityFilter, activityTypes } from '../constants/data-model/activities'

const filters: readonly number[] = Object.values(activityTypes.FILTER)

const parameters = {
  filter: {
    type: 'number',
    default: activityTypes.FILTER.NONE,
    customCheck: (filter: ActivityFilter) => filters.includes(filter),
  },
  skip: { type: 'number', default: 0 },
  limit: { type: 'number', default: 25 },
  loadFromCache: { type: 'boolean', default: false },
} as const

/** What every load of activities can be told. Each load adds its own parameters. */
export const getValidationForActivityLoader = () => parameters
