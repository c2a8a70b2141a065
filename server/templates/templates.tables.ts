import { defineTables } from '../tables'

export default defineTables('templates', [
  // `dated_on` is the day since 1970 from which its dates are counted.
  `CREATE TABLE templates (
    number INTEGER NOT NULL, language TEXT NOT NULL, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE,
    listId INTEGER REFERENCES lists ON DELETE CASCADE, dated_on INTEGER NOT NULL, PRIMARY KEY (number, language)) STRICT`,
])
