import { defineTables } from '../tables'

const newIds = `lower(hex(randomblob(4)) || '-' || hex(randomblob(2)) || '-4' || substr(hex(randomblob(2)), 2) || '-a' ||
  substr(hex(randomblob(2)), 2) || '-' || hex(randomblob(6))), lower('u' || substr(hex(randomblob(6)), 2))`

export default defineTables(
  'elements',
  [
    `CREATE TABLE columnOrders (
    id INTEGER PRIMARY KEY AUTOINCREMENT, listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE,
    elementId INTEGER NOT NULL UNIQUE REFERENCES elements ON DELETE CASCADE, sortedCategoryIds TEXT NOT NULL, updated_at TEXT NOT NULL) STRICT;
  CREATE INDEX columnOrdersOfList ON columnOrders (listId, updated_at)`,

    // What lists begin with since then: a field for each thing that is noted of every entry, and in projects the workload.
    `WITH system (type, english, german) AS (VALUES (8, 'Created', 'Erstellt'), (9, 'Changed', 'Geändert'),
    (10, 'Archived', 'Archiviert'), (11, 'Created by', 'Erstellt von'), (12, 'Changed by', 'Geändert von'),
    (13, 'Archived by', 'Archiviert von'))
  INSERT INTO elements (uuid, shortId, listId, name, elementcategory, isPrimary, sortOrder, businessData, elementData, created_at, updated_at)
  SELECT ${newIds}, lists.id, iif(users.settings ->> 'language' = 'de', german, english), type, 0,
    type + (SELECT coalesce(max(sortOrder), 0) FROM elements WHERE listId = lists.id), '{}', '{}',
    strftime('%Y-%m-%dT%H:%M:%fZ', 'now'), strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
  FROM lists CROSS JOIN system LEFT JOIN users ON users.id = lists.created_by
  WHERE NOT EXISTS (SELECT 1 FROM elements AS own WHERE own.listId = lists.id AND own.elementcategory = type);

  INSERT INTO elements (uuid, shortId, listId, name, elementcategory, isPrimary, sortOrder, resourceRole, businessData, elementData, created_at, updated_at)
  SELECT ${newIds}, lists.id, iif(users.settings ->> 'language' = 'de', 'Aufwand', 'Workload'), 2, 0,
    (SELECT coalesce(max(sortOrder), 0) FROM elements WHERE listId = lists.id) + 1, 'workload',
    '{"number":null,"numberText":null}', '{"format":{"name":"decimal"},"currencyFormat":null}',
    strftime('%Y-%m-%dT%H:%M:%fZ', 'now'), strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
  FROM lists LEFT JOIN users ON users.id = lists.created_by
  WHERE lists.resourceType = 'project'
    AND NOT EXISTS (SELECT 1 FROM elements AS own WHERE own.listId = lists.id AND own.resourceRole = 'workload')`,

    // Who led a field to another list was not noted before: until then it was the owner of its list who answered for it.
    `UPDATE elements SET elementData = json_set(elementData, '$.userId', (SELECT created_by FROM lists WHERE id = listId))
  WHERE elementcategory = 16 AND elementData ->> '$.childList.id' IS NOT NULL`,

    `CREATE INDEX elementsByReferencedList ON elements (elementData ->> '$.childList.id') WHERE elementcategory = 16 AND deprecated_at IS NULL;
  CREATE INDEX elementsByMaker ON elements (elementData ->> '$.userId') WHERE elementcategory = 16;
  CREATE INDEX formulasByAuthor ON elements (formulaData ->> '$.userId') WHERE formulaData IS NOT NULL`,
  ],
  { after: ['lists', 'users'] },
)
