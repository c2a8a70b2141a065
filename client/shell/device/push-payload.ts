/** What the server sends along with a push. It arrives as texts, and from outside. */
import type { Activity } from '#contract/activities'
import type { Notification } from '#contract/notifications'
import type { PushNotification } from './device-shell'

export interface PushPayload {
  notification?: Notification | undefined
  activity?: Activity | undefined
}

export function readPayload({ data }: PushNotification): PushPayload {
  return {
    notification: readRecord<Notification>(data.tavrikNotification),
    activity: readRecord<Activity>(data.tavrikActivity),
  }
}

/** Anything but a stored record counts as absent. */
function readRecord<Stored extends { uuid: string }>(given: unknown): Stored | undefined {
  const record = typeof given === 'string' ? parse(given) : given
  return typeof record === 'object' && record !== null && 'id' in record ? (record as unknown as Stored) : undefined
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
