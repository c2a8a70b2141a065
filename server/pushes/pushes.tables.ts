import { defineTables } from '../tables'

/** What phones are still to be told. It outlives a restart, and goes with the notification, and with the phone. */
export default defineTables(
  'pushes',
  [
    `CREATE TABLE waitingPushes (
      notificationId INTEGER NOT NULL REFERENCES notifications ON DELETE CASCADE,
      deviceToken TEXT NOT NULL REFERENCES phones ON DELETE CASCADE,
      created_at TEXT NOT NULL, PRIMARY KEY (notificationId, deviceToken)) STRICT;
    CREATE INDEX waitingPushesOfPhone ON waitingPushes (deviceToken)`,
  ],
  { after: ['notifications', 'connections'] },
)
