import { type ConnectorTokens, connectorNames } from '#contract/connectors'
import type { Database } from '../runtime'

export function readTokens(database: Database, userId: number): ConnectorTokens {
  const rows = database.prepare('SELECT name, token FROM connectorTokens WHERE userId = ?').all(userId) as {
    name: string
    token: string
  }[]
  const held = new Map(rows.map(({ name, token }) => [name, token]))
  return Object.fromEntries(connectorNames.map(name => [name, held.get(name) ?? null])) as unknown as ConnectorTokens
}

/** What is not named stays; null ends a connection. */
export function keepTokens(database: Database, userId: number, tokens: Partial<ConnectorTokens>): void {
  for (const name of connectorNames) {
    const token = tokens[name]
    if (token) database.prepare('INSERT OR REPLACE INTO connectorTokens VALUES (?, ?, ?)').run(userId, name, token)
    else if (token === null)
      database.prepare('DELETE FROM connectorTokens WHERE userId = ? AND name = ?').run(userId, name)
  }
}
