import { defineTables } from '../tables'

export default defineTables(
  'webhooks',
  [
    // What an outside application has set up ends with its last token, however that ends.
    `CREATE TABLE webhooks (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE,
      provider TEXT NOT NULL, triggerType INTEGER NOT NULL, elementId INTEGER, locale TEXT, url TEXT NOT NULL,
      clientId INTEGER REFERENCES oauthClients ON DELETE CASCADE, created_by INTEGER NOT NULL REFERENCES users, created_at TEXT NOT NULL) STRICT;
    CREATE INDEX webhooksOfList ON webhooks (listId);
    CREATE TRIGGER webhooksOfClient AFTER DELETE ON sessions
    WHEN OLD.clientId IS NOT NULL AND NOT EXISTS (SELECT 1 FROM sessions WHERE userId = OLD.userId AND clientId = OLD.clientId) BEGIN
      DELETE FROM webhooks WHERE created_by = OLD.userId AND clientId = OLD.clientId;
    END`,
    `CREATE TABLE webhookMessages (
      id INTEGER PRIMARY KEY AUTOINCREMENT, webhookId INTEGER NOT NULL REFERENCES webhooks ON DELETE CASCADE, message TEXT NOT NULL) STRICT;
    CREATE INDEX messagesOfWebhook ON webhookMessages (webhookId, id)`,
    `ALTER TABLE webhooks ADD COLUMN failing_at TEXT;
    ALTER TABLE webhookMessages ADD COLUMN added_at INTEGER NOT NULL DEFAULT 0;
    UPDATE webhookMessages SET added_at = 1000 * unixepoch()`,
  ],
  { after: ['users', 'lists', 'oauth'] },
)
