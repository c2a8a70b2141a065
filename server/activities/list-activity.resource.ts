import { defineResource } from '../resource'
import { readSeen } from './comments'

export default defineResource('LIST_ACTIVITY', { read: readSeen })
