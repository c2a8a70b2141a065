import { defineResource } from '../resource'
import { at, findOne, listViews } from './shelves'

export default defineResource('VIEW', { read: (from, { listId, uuid }) => findOne(from, at(listViews, listId), uuid) })
