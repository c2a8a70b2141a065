import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { notes, topics } from './content'
import { defineSample } from './define-sample'
import { SampleList } from './lists'

/** What the studio wrote down in its meetings. */
export default defineSample(sample => {
  const { act, translate, day, workspaces } = sample
  const { name, start, records } = notes
  const list = new SampleList(sample, {
    name: translate(name),
    workspaceId: workspaces.client,
    resourceType: 'database',
    iconClassNames: 'ti ti-notes',
    iconColor: '#ffc600',
  })
  list.add('day', 'SAMPLES.DATE', 'Date', { highlightOverdue: false })
  const predefinedCategories = Object.values(topics).map(topic => ({
    name: translate(topic.name),
    uuid: createUUID(),
    colorHex: topic.colorHex,
  }))
  list.add('topic', 'SAMPLES.TOPIC', 'Categories', { predefinedCategories })
  const idOf = (topic: keyof typeof topics) => list.categories('topic')[Object.keys(topics).indexOf(topic)]
  const entries = records.map(record => ({
    uuid: createUUID(),
    ...list.values({
      title: { text: translate(record.title) },
      day: { date: day(record.day) },
      topic: { categories: [idOf(record.topic)] },
      notes: { text: translate(record.text), textType: record.isMarkdown ? 'markdown' : 'html' },
    }),
  }))
  list.fill(entries)
  const settings = { mainTextData: { text: translate(start), textType: 'markdown' } }
  for (const view of [
    { name: translate('VIEW_MODI.TABLE'), type: viewTypes.TABLE },
    { name: 'Wiki', type: viewTypes.WIKI, settings },
  ])
    act('CREATE_LIST_VIEW', { listId: list.listId, uuid: createUUID() }, { ...view, isPublic: true })
})
