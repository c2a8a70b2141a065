import { defineTables } from '../tables'

export default defineTables('notifications', [
  `CREATE TABLE notifications (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, shortId TEXT NOT NULL UNIQUE, notificationType TEXT NOT NULL,
    receiverId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE, senderId INTEGER,
    workspaceId INTEGER, listId INTEGER, listEntryId INTEGER, elementId INTEGER, activityId INTEGER, activityType INTEGER, reminderId INTEGER,
    isRead INTEGER NOT NULL, isNew INTEGER NOT NULL, isMuted INTEGER NOT NULL, content TEXT NOT NULL,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL, bookmarked_at TEXT, deprecated_at TEXT) STRICT;
  CREATE INDEX notificationsOfReceiver ON notifications (receiverId);
  CREATE INDEX newNotifications ON notifications (receiverId) WHERE isNew = 1;
  CREATE INDEX notificationsOfEntry ON notifications (listEntryId) WHERE listEntryId IS NOT NULL;
  CREATE INDEX notificationsOfActivity ON notifications (activityId) WHERE activityId IS NOT NULL;
  CREATE INDEX notificationsOfReminder ON notifications (reminderId) WHERE reminderId IS NOT NULL`,
  'CREATE INDEX recentNotifications ON notifications (listId, created_at) WHERE listId IS NOT NULL',
])
