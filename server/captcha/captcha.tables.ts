import { defineTables } from '../tables'

export default defineTables('captcha', [
  'CREATE TABLE captchas (key TEXT PRIMARY KEY, solution TEXT NOT NULL, attemptsLeft INTEGER NOT NULL, expires_at INTEGER NOT NULL) STRICT',
])
