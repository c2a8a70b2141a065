import { defineResource } from '../resource'
import { at, findOne, workspaceViews } from './shelves'

export default defineResource('WORKSPACE_VIEW', {
  read: (from, { workspaceId, uuid }) => findOne(from, at(workspaceViews, workspaceId), uuid),
})
