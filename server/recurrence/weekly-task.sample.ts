import { createUUID } from '#shared/utils/random'
import { defineSample } from '../sample/define-sample'

/** Something that comes again every week, with a reminder on the day before. */
export default defineSample(({ act, day, lists, people, user, translate }) => {
  const { cafe } = lists
  const { listId } = cafe
  const due = day(3)
  const dueDate = cafe.field('dueDate').id
  const { id } = act(
    'CREATE_LIST_ENTRY',
    { listId, uuid: createUUID() },
    cafe.values({
      title: { text: translate('SAMPLES.SEND_THE_WEEKS_PHOTOS_TO_THE') },
      assignments: { persons: [people.me] },
      dueDate: { date: due, hasTime: false },
    }),
  )
  const entryId = id as number
  const rule = {
    type: 'task',
    frequency: 'weekly',
    interval: 1,
    dateTimeStart: `${due}T12:00:00.000Z`,
    timezone: user.timezone ?? 'UTC',
  }
  act('CREATE_RECURRENCE_RULE', { listId }, { elementId: dueDate, entryId, rule })
  act('CREATE_REMINDER', { uuid: createUUID() }, { listId, entryId, elementId: dueDate, offset: '1 day' })
})
