/*
 * Stores meetings, ongoing and ended, with their people and chat as JSON texts.
 */
import { defineTables } from '../tables'

/**
 * The unique index admits one ongoing meeting per place. Without coalesce it would not: SQLite
 * takes NULLs for different values, and one of the two ids is NULL.
 */
export default defineTables('meetings', [
  `CREATE TABLE meetings (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, name TEXT NOT NULL, roomName TEXT NOT NULL, participantIds TEXT NOT NULL,
    workspaceId INTEGER REFERENCES workspaces ON DELETE CASCADE, listId INTEGER REFERENCES lists ON DELETE CASCADE,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, ended_at TEXT) STRICT;
  CREATE UNIQUE INDEX ongoingMeetings ON meetings (coalesce(workspaceId, 0), coalesce(listId, 0)) WHERE ended_at IS NULL`,
  "ALTER TABLE meetings ADD COLUMN chatMessages TEXT NOT NULL DEFAULT '[]'",
  "ALTER TABLE meetings ADD COLUMN memberIds TEXT NOT NULL DEFAULT '[]'",
])
