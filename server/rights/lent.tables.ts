/*
 * Keeps lent rights as JSON text, one row at most per automation or element, deleted along with
 * it.
 */
import { defineTables } from '../tables'

export default defineTables(
  'lentRights',
  [
    `CREATE TABLE lentRights (
      automationId INTEGER UNIQUE REFERENCES automations ON DELETE CASCADE, elementId INTEGER UNIQUE REFERENCES elements ON DELETE CASCADE,
      rights TEXT NOT NULL) STRICT`,
  ],
  { after: ['automations', 'lists'] },
)
