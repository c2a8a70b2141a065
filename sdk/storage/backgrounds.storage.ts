/*
 * Stores all backgrounds under one key, each found by id.
 */
import { defineStorage, itemOf, whole } from './layout'

export default defineStorage({
  BACKGROUNDS: whole('BACKGROUNDS', { as: 'value', key: () => 'backgrounds' }),
  BACKGROUND: itemOf('BACKGROUNDS', ['id']),
})
