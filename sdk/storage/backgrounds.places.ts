/*
 * Places all backgrounds under one key, each found by id.
 */
import { definePlaces, itemOf, whole } from './places'

export default definePlaces({
  BACKGROUNDS: whole('BACKGROUNDS', { as: 'value', key: () => 'backgrounds' }),
  BACKGROUND: itemOf('BACKGROUNDS', ['id']),
})
