import { defineTables } from '../tables'

export default defineTables('releaseNotes', [
  `CREATE TABLE releaseNoteReadings (
    userId INTEGER REFERENCES users ON DELETE SET NULL, releaseId INTEGER NOT NULL, milliseconds INTEGER NOT NULL, created_at TEXT NOT NULL) STRICT`,
])
