import { joinUpdates } from '#shared/documents/content'
import { convertFormer } from '#shared/documents/former'
import { log } from '../log'
import { defineTables } from '../tables'

/** One that can't be read stays as it is: it must not keep everybody out. */
function convertReadable(name: string, convert: () => void): void {
  try {
    convert()
  } catch (error) {
    log(`${name} can't be read, and stays as it was`, error)
  }
}

export default defineTables('documents', [
  `CREATE TABLE documents (workspaceId INTEGER PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE, content BLOB NOT NULL) STRICT;

  CREATE TABLE documentVersions (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, name TEXT,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT, snapshot BLOB NOT NULL) STRICT;
  CREATE INDEX versionsOfDocument ON documentVersions (workspaceId)`,
  // A keystroke adds a row, so that the whole text need not be written again.
  `CREATE TABLE documentUpdates (
    id INTEGER PRIMARY KEY AUTOINCREMENT, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, revision TEXT NOT NULL, content BLOB NOT NULL) STRICT;
  CREATE INDEX updatesOfDocument ON documentUpdates (workspaceId);
  INSERT INTO documentUpdates (workspaceId, revision, content) SELECT workspaceId, 'moved', content FROM documents;
  DROP TABLE documents`,
  // When each person last wrote: whoever takes back that they made a document leaves it to those who went on there.
  `CREATE TABLE documentWriters (
    workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    written_at TEXT NOT NULL, PRIMARY KEY (workspaceId, userId)) STRICT, WITHOUT ROWID`,
  // Each line was a text of its own.
  database => {
    const documents = database.prepare('SELECT DISTINCT workspaceId FROM documentUpdates').all() as {
      workspaceId: number
    }[]
    for (const { workspaceId } of documents)
      convertReadable(`The document of workspace ${workspaceId}`, () => {
        const updates = database
          .prepare('SELECT content FROM documentUpdates WHERE workspaceId = ? ORDER BY id')
          .all(workspaceId) as { content: Uint8Array }[]
        const content = convertFormer(joinUpdates(updates.map(update => update.content)))
        database.prepare('DELETE FROM documentUpdates WHERE workspaceId = ?').run(workspaceId)
        database
          .prepare("INSERT INTO documentUpdates (workspaceId, revision, content) VALUES (?, 'converted', ?)")
          .run(workspaceId, content)
      })
    const versions = database.prepare('SELECT id FROM documentVersions').all() as { id: number }[]
    for (const { id } of versions)
      convertReadable(`The document version ${id}`, () => {
        const { snapshot } = database.prepare('SELECT snapshot FROM documentVersions WHERE id = ?').get(id) as {
          snapshot: Uint8Array
        }
        database.prepare('UPDATE documentVersions SET snapshot = ? WHERE id = ?').run(convertFormer(snapshot), id)
      })
  },
])
