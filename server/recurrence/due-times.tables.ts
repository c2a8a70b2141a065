import { defineTables } from '../tables'

const ofField = (row: 'NEW' | 'OLD') => `listId = ${row}.listId AND elementId = ${row}.elementId`
const ofPlace = `listId IN (SELECT id FROM lists WHERE NEW.resourceId = CASE NEW.resourceType WHEN 'List' THEN id WHEN 'Workspace' THEN workspaceId END)`

/** Writes, and for which rules they may change when the next one becomes an entry. */
const groundsOfDueTimes = [
  ['UPDATE OF nextDate, template ON recurrenceRules', 'id = NEW.id'],
  ['INSERT ON reminders', ofField('NEW')],
  ['UPDATE OF "offset", deprecated_at ON reminders', ofField('NEW')],
  ['INSERT ON reminderTemplates', ofField('NEW')],
  ['UPDATE ON reminderTemplates', ofField('NEW')],
  ['DELETE ON reminderTemplates', ofField('OLD')],
  ['UPDATE OF timezone ON users WHEN NEW.timezone IS NOT OLD.timezone', 'TRUE'],
  ['INSERT ON accesses', ofPlace],
] as const

export default defineTables(
  'dueTimes',
  [
    // When the next one of a series becomes an entry. Null until that is worked out, and whenever it may have changed.
    `ALTER TABLE recurrenceRules ADD COLUMN dueAt TEXT;
    DROP INDEX rulesByNextDate;
    CREATE INDEX remindersOfField ON reminders (listId, elementId);
    CREATE INDEX dueRules ON recurrenceRules (dueAt) WHERE deprecated_at IS NULL AND nextDate IS NOT NULL;
    ${groundsOfDueTimes
      .map(
        ([write, concerned], number) => `CREATE TRIGGER dueTimes${number} AFTER ${write} BEGIN
          UPDATE recurrenceRules SET dueAt = NULL
          WHERE deprecated_at IS NULL AND nextDate IS NOT NULL AND dueAt IS NOT NULL AND ${concerned}; END;`,
      )
      .join('\n')}`,
  ],
  { after: ['recurrence', 'reminders', 'users', 'lists', 'accesses'] },
)
