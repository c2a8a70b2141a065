import { defineRoutes } from '../routes'

export default defineRoutes({
  'POST release-notes/events': ({ write, database, user, body }) => {
    const { id, duration } = body.event as { id: number; duration: number }
    return write(({ now }) => {
      database.prepare('INSERT INTO releaseNoteReadings VALUES (?, ?, ?, ?)').run(user.id, id, duration, now)
      return { result: null }
    })
  },
})
