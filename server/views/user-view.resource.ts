import { defineResource } from '../resource'
import { at, findOne, userViews } from './shelves'

export default defineResource('USER_VIEW', {
  read: (from, { uuid }) => findOne(from, at(userViews, from.caller.user?.id ?? 0), uuid),
})
