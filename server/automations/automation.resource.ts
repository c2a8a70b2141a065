import { defineResource } from '../resource'
import { findSeen } from './automations'

export default defineResource('AUTOMATION', { read: findSeen })
