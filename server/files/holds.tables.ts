import { defineTables } from '../tables'
import { fillHolds } from './fill-holds'
import { giveBack } from './give-back'

/** Their rows name files. Whoever deletes one for good, on whatever road, deletes what it held. */
const holders = [
  'activities',
  'backgrounds',
  'documentVersions',
  'elements',
  'entries',
  'lists',
  'listViews',
  'organizations',
  'recurrenceRules',
  'userViews',
  'workspaces',
  'workspaceViews',
]

const keeping = 'SELECT 1 FROM fileHolds WHERE fileId = OLD.fileId AND (released_at IS NOT NULL OR NOT isRefused)'

export default defineTables(
  'fileHolds',
  [
    // `released_at`: it names the file no more. Until that is forgotten, whoever took it out may put it back.
    // `isRefused`: it names a file that its writer could not open, or one that was deleted there.
    `CREATE TABLE fileHolds (
      fileId INTEGER NOT NULL REFERENCES files ON DELETE CASCADE, holder TEXT NOT NULL, holderId INTEGER NOT NULL, part TEXT NOT NULL,
      listId INTEGER, workspaceId INTEGER, released_at TEXT, released_by INTEGER REFERENCES users ON DELETE SET NULL,
      isRefused INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (holder, holderId, part, fileId)) STRICT, WITHOUT ROWID;
    CREATE INDEX holdsOfFile ON fileHolds (fileId);
    CREATE INDEX holdsInList ON fileHolds (listId) WHERE listId IS NOT NULL;
    CREATE INDEX holdsInWorkspace ON fileHolds (workspaceId) WHERE workspaceId IS NOT NULL;
    CREATE INDEX releasedHolds ON fileHolds (released_at) WHERE released_at IS NOT NULL;

    -- Where somebody has brought it to says nothing of where it belongs: it outlives that place when others hold it.
    ALTER TABLE files RENAME COLUMN listId TO homeListId;
    ALTER TABLE files RENAME COLUMN workspaceId TO homeWorkspaceId;

    CREATE TRIGGER filesWithoutHold AFTER DELETE ON fileHolds WHEN NOT EXISTS (${keeping}) BEGIN
      DELETE FROM files WHERE id = OLD.fileId;
    END;
    CREATE TRIGGER filesOnlyRefused AFTER UPDATE OF released_at ON fileHolds
    WHEN NEW.isRefused AND NEW.released_at IS NULL AND NOT EXISTS (${keeping}) BEGIN
      DELETE FROM files WHERE id = OLD.fileId;
    END;
    CREATE TRIGGER bytesOfFile AFTER DELETE ON files BEGIN
      INSERT OR IGNORE INTO goneFiles VALUES (OLD.uuid);
    END;
    CREATE TRIGGER holdsOfField AFTER DELETE ON elements BEGIN
      DELETE FROM fileHolds WHERE listId = OLD.listId AND part = OLD.uuid;
    END;
    ${holders
      .map(
        table => `CREATE TRIGGER holdsOf_${table} AFTER DELETE ON ${table} BEGIN
      DELETE FROM fileHolds WHERE holder = '${table}' AND holderId = OLD.id;
    END;`,
      )
      .join('\n')}`,

    fillHolds,

    `DROP TABLE looseFiles;
    ALTER TABLE files DROP COLUMN isPublic;
    ALTER TABLE files DROP COLUMN isOrnament;
    ALTER TABLE files DROP COLUMN isPlaced`,

    giveBack,

    // Each task hands on to the next what it holds then. What was taken out of it stayed open by what its rule had begun with.
    `UPDATE fileHolds SET released_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
      WHERE holder = 'recurrenceRules' AND released_at IS NULL AND NOT isRefused
        AND holderId IN (SELECT id FROM recurrenceRules WHERE type = 'task')`,
  ],
  {
    after: [
      'files',
      'activities',
      'backgrounds',
      'documents',
      'elements',
      'entries',
      'lists',
      'organizations',
      'recurrence',
      'views',
    ],
  },
)
