import { defineTables } from '../tables'

export default defineTables('writes', [
  `CREATE TABLE clock (last INTEGER NOT NULL) STRICT;
  INSERT INTO clock VALUES (0);
  CREATE TABLE writes (
    number INTEGER PRIMARY KEY, userId INTEGER NOT NULL, uuid TEXT NOT NULL, written_at TEXT NOT NULL, answer TEXT NOT NULL, UNIQUE (userId, uuid)) STRICT`,
])
