import { defineTables } from '../tables'

export default defineTables('onboarding', [
  `CREATE TABLE onboardingEvents (
    userId INTEGER REFERENCES users ON DELETE SET NULL, name TEXT NOT NULL, viewType INTEGER, count INTEGER, created_at TEXT NOT NULL) STRICT`,
])
