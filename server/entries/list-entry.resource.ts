import { defineResource } from '../resource'
import { readSeen } from './sight'

export default defineResource('LIST_ENTRY', { read: readSeen })
