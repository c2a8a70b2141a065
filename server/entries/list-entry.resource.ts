import { defineResource } from '../resource'
import { readSeen } from './visible-list'

export default defineResource('LIST_ENTRY', { read: readSeen })
