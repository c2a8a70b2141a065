/*
 * Defines the table whose single row `beginEra` compares with the database file.
 */
import { defineTables } from '../tables'

export default defineTables('era', ['CREATE TABLE era (name TEXT NOT NULL, file TEXT NOT NULL) STRICT'])
