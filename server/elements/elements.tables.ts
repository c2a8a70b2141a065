import { defineTables } from '../tables'

export default defineTables('elements', [
  `CREATE TABLE columnOrders (
    id INTEGER PRIMARY KEY AUTOINCREMENT, listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE,
    elementId INTEGER NOT NULL UNIQUE REFERENCES elements ON DELETE CASCADE, sortedCategoryIds TEXT NOT NULL, updated_at TEXT NOT NULL) STRICT;
  CREATE INDEX columnOrdersOfList ON columnOrders (listId, updated_at)`,
])
