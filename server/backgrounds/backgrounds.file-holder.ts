import { defineFileHolders } from '../files/holder'
import { findSeenBackground } from './backgrounds'

export default defineFileHolders({
  table: 'backgrounds',
  openReader:
    from =>
    ({ holderId }) =>
      findSeenBackground(from, holderId) !== undefined,
})
