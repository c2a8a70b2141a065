/*
 * Copies the person's meetings from the server into the store, one run at a time, and passes
 * creating, joining and deleting a meeting on to the server without touching that copy.
 */
import { isEqual } from 'es-toolkit'
import { defineCommands } from '../interfaces'
import { oneAtATime } from './one-at-a-time'

export default defineCommands(({ inMemoryDb, tavrikFetch }) => ({
  syncMeetings: oneAtATime(async () => {
    await inMemoryDb.initialLoad
    const token = inMemoryDb.getData().get('ACCESS_TOKEN', {})
    const { meetings } = await tavrikFetch('GET users/me/meetings')
    // The token is compared again inside the step: whoever signed out or changed during the
    // request must not get these meetings.
    await inMemoryDb.update(
      step =>
        step.get('ACCESS_TOKEN', {}) === token &&
        !isEqual(meetings, step.get('MEETINGS', {})) &&
        step.set('MEETINGS', {}, meetings),
    )
    // The caller gets the answer even where it was not stored.
    return meetings
  }),
  joinOrCreateMeeting: wanted => tavrikFetch('POST meetings', wanted),
  joinMeeting: meeting => tavrikFetch('POST meetings/:meetingUuid/join', meeting),
  destroyMeeting: meeting => tavrikFetch('DELETE meetings/:meetingUuid', meeting),
}))
