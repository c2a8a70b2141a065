import { DatabaseSync } from '@photostructure/sqlite'
import { expect, test } from 'vitest'
import { activityTypes } from '../constants/data-model/activities'
import { isChatActivity, whereActivityChatFilter } from './chat-activities'

const { CREATED_IN, TYPE } = activityTypes

test.each([null, CREATED_IN.LIST])(
  'database and memory agree on what a chat shows (made in %s)',
  createdInForChatFilter => {
    const activities = Object.values(TYPE).flatMap(type =>
      Object.values(CREATED_IN).map(created_in => ({ type, created_in })),
    )
    const database = new DatabaseSync(':memory:')
    database.exec('CREATE TABLE activities (type INTEGER, created_in INTEGER)')
    for (const { type, created_in } of activities)
      database.prepare('INSERT INTO activities VALUES (?, ?)').run(type, created_in)

    const { conditions, values } = whereActivityChatFilter(
      { conditions: ['type < ?'], values: [TYPE.MEETING] },
      { createdInForChatFilter },
    )
    const found = database
      .prepare(`SELECT type, created_in FROM activities WHERE ${conditions.join(' AND ')} ORDER BY rowid`)
      .all(...values)
    expect(found.map(row => ({ ...row }))).toEqual(
      activities.filter(
        activity => activity.type < TYPE.MEETING && isChatActivity({ activity, createdInForChatFilter }),
      ),
    )
    expect(
      isChatActivity({ activity: { type: TYPE.CREATED_AT, created_in: CREATED_IN.LIST }, createdInForChatFilter }),
    ).toBe(createdInForChatFilter !== null)
  },
)
