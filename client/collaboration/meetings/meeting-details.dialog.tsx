/*
 * Shows a past or running meeting from the data kept with its activity. That data is read once,
 * when the dialog is made; only the users are loaded, so the time and the chat are there at once
 * and the people follow. The chat is folded up at first, and its button is drawn only if there are
 * messages.
 */
import './meetings.css'
import { sortBy } from 'es-toolkit'

import { ObservableValue, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, faceOf, Person } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { User } from '#contract/users'

/**
 * The shape expected in `changedData`, which is cast and not checked. Each field may be missing,
 * so the code below has to do without it.
 */
interface MeetingData {
  started_at?: string
  ended_at?: string | null
  participants?: { id: number; participantJid?: string }[]
  chatMessages?: { jid: string; name: string; content: string; timestamp: string }[]
}

/** When a meeting was, who took part, and what was written in it. */
export const MeetingDetailsDialog = defineDialog<{ activity: Activity }>(
  'MeetingDetailsDialog',
  { size: 'small', isForm: false },
  ({ activity$ }, scope) => {
    const format = scope.service('FormatService')
    const data = (activity$.getValue().changedData ?? {}) as MeetingData
    const { participants = [], chatMessages = [] } = data
    const users$ = ObservableValue<readonly User[]>([])
    const isChatOpen$ = ObservableValue(false)
    // Participants are stored as ids only. If their users can't be loaded, the list of people
    // stays empty and the rest of the dialog still works.
    scope
      .service('TavrikStore')
      .users()
      .loadByIds(participants.map(({ id }) => id))
      .then(
        users => users$.setValue(users as readonly User[]),
        () => {},
      )
    // Puts the messages in order of time and swaps each `jid` for a user id. Only the part before
    // the slash counts: `room-a/web` is compared as `room-a` with each `participantJid`. Without a
    // match the id is null, and the message still has its `name`.
    const messages = sortBy(chatMessages, ['timestamp']).map(({ jid, ...message }) => ({
      ...message,
      userId:
        participants.find(({ participantJid }) => participantJid && participantJid === jid.split('/')[0])?.id ?? null,
    }))

    // Gives nothing without a start, only the start while there is no end, and otherwise the
    // duration too. Minutes are rounded, but never below 1: 20 seconds round to 0 and become 1,
    // 150 seconds are 2.5 and become 3.
    function describe({ started_at, ended_at }: MeetingData): string {
      if (!started_at) return ''
      const start = { date: format.formatDate(started_at), time: format.timeLocale(started_at) }
      if (!ended_at) return text('MEETING_BEGAN', start)
      const minutes = Math.max(Math.round((Date.parse(ended_at) - Date.parse(started_at)) / 60_000), 1)
      return text('MEETING_DURATION_MESSAGE', { ...start, duration: format.formatDuration(minutes, 'minute') })
    }

    return () => (
      <>
        <DialogHeader title={text('MEETING')} />
        <DialogContent class="tavrik-meeting-details">
          <p>{describe(data)}</p>
          <div class="tavrik-meeting-people">
            {users$.getValue().map(user => (
              <Person key={user.id} {...faceOf(user)} />
            ))}
          </div>
          {messages.length > 0 && (
            <Button
              icon={isChatOpen$.getValue() ? 'chevron-down' : 'chevron-right'}
              aria-expanded={isChatOpen$.getValue()}
              onPress={() => isChatOpen$.setValue(!isChatOpen$.getValue())}
            >
              {text('MEETING_CHAT')}
            </Button>
          )}
          {isChatOpen$.getValue() &&
            messages.map(({ name, content, timestamp, userId }, index) => {
              // Name and time stand only where the sender changes: messages of the users 4, 4 and
              // 7 get them at the first and the third. The first message has none above it, so it
              // always gets them.
              const above = messages[index - 1]
              return (
                <div key={index} class="ui-chat__row">
                  {(!above || above.userId !== userId) && (
                    <div class="ui-chat__from">
                      <bdi>{name}</bdi> <time class="ui-meta">{format.timeLocale(timestamp)}</time>
                    </div>
                  )}
                  <div class="ui-bubble" dir="auto">
                    {content}
                  </div>
                </div>
              )
            })}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MeetingDetailsDialog: typeof MeetingDetailsDialog
  }
}
