import { defineTables } from '../tables'

export default defineTables('backgrounds', [
  `CREATE TABLE backgrounds (
    id INTEGER PRIMARY KEY AUTOINCREMENT, type INTEGER NOT NULL, style INTEGER NOT NULL DEFAULT 0, theme INTEGER NOT NULL, colorHex TEXT,
    fileId TEXT, previewFileShortId TEXT, role INTEGER, resourceRole TEXT, userId INTEGER REFERENCES users, listId INTEGER REFERENCES lists) STRICT;

  -- What every installation offers: a plain light and a plain dark one, quiet colours for both, and the themes that bring their own.
  INSERT INTO backgrounds (type, theme, colorHex, role, resourceRole) VALUES (0, 1, '#f7f7f7', 0, 'lightDefault'), (0, 0, '#0c0c0c', NULL, 'darkDefault');
  INSERT INTO backgrounds (type, theme, colorHex) VALUES
    (0, 1, '#e4edf7'), (0, 1, '#e3f0e8'), (0, 1, '#f5ecd9'), (0, 1, '#f7e5e1'), (0, 1, '#ece6f5'),
    (0, 0, '#16263a'), (0, 0, '#162b25'), (0, 0, '#2e241a'), (0, 0, '#321d24'), (0, 0, '#251f38'),
    (6, 2, '#06141f'), (6, 5, '#04100a'), (6, 6, '#24090b')`,
])
