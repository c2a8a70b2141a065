import { defineTables } from '../tables'

/** What people are still to be told by mail. It outlives a restart, and goes with the notification. */
export default defineTables(
  'notificationMails',
  [
    `CREATE TABLE notificationMails (
      notificationId INTEGER PRIMARY KEY REFERENCES notifications ON DELETE CASCADE,
      userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE, isUrgent INTEGER NOT NULL, created_at TEXT NOT NULL) STRICT`,
  ],
  { after: ['notifications'] },
)
