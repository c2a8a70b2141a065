import { defineAction } from '../../action'

export default defineAction('UPDATE_CURRENT_USER', ({ database, user, now, payload }) => {
  const result = { ...user, fullname: payload.fullname?.trim() ?? user.fullname, updated_at: now }
  database.prepare('UPDATE users SET fullname = ?, updated_at = ? WHERE id = ?').run(result.fullname, now, user.id)
  return { result, changes: [{ resource: 'CURRENT_USER', before: user, after: result }] }
})
