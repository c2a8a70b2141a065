import { defineTables } from '../tables'

/** Who gave the address of somebody who has no account yet. */
export default defineTables('inviters', [
  'CREATE TABLE inviters (userId INTEGER PRIMARY KEY REFERENCES users, inviterId INTEGER NOT NULL REFERENCES users) STRICT',
])
