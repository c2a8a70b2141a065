import { defineTables } from '../tables'

export default defineTables('subscriptions', [
  `CREATE TABLE subscriptions (
    id INTEGER PRIMARY KEY AUTOINCREMENT, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE, filterId INTEGER REFERENCES listFilters ON DELETE CASCADE,
    listEntryId INTEGER REFERENCES entries ON DELETE CASCADE, created_at TEXT NOT NULL) STRICT;
  CREATE INDEX subscriptionsOfUser ON subscriptions (userId, listId, listEntryId);
  CREATE INDEX subscriptionsOfList ON subscriptions (listId) WHERE listEntryId IS NULL;
  CREATE INDEX subscriptionsOfEntry ON subscriptions (listEntryId)`,
  `CREATE TABLE unfollowedEntries (
    listEntryId INTEGER NOT NULL REFERENCES entries ON DELETE CASCADE, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    unfollowed_at TEXT NOT NULL, PRIMARY KEY (listEntryId, userId)) STRICT, WITHOUT ROWID`,
])
