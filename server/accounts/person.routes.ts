import { readEra } from '../core/era'
import type { Times } from '../lists/times'
import { defineRoutes } from '../routes'

const times = Object.values(import.meta.glob<Times>('../**/*.times.ts', { eager: true, import: 'default' }))

export default defineRoutes({
  'GET users/me/resources-updated-at': call =>
    Object.assign({ era: readEra(call.database) }, ...times.map(({ person }) => person?.(call))),
})
