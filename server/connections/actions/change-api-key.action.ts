import { changed } from '../../accounts/change'
import { openSession } from '../../accounts/sessions'
import { defineAction } from '../../action'

export default defineAction(
  'CHANGE_API_KEY',
  ({ database, user, now }) => {
    let apiKey = ''
    const { result, changes } = changed(database, user.id, now, () => {
      database.prepare("DELETE FROM sessions WHERE userId = ? AND delegate = 'apiKey'").run(user.id)
      apiKey = openSession(database, { userId: user.id, device: '', delegate: 'apiKey' })
    })
    return { result: { apiKey, user: result }, changes }
  },
  { onRepeat: 'run' },
)
