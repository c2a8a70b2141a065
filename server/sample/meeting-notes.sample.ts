import { createUUID } from '#shared/utils/random'
import { notes } from './content'
import { defineSample } from './define-sample'
import { SampleList } from './lists'

/** What the studio wrote down in its meetings. */
export default defineSample(sample => {
  const { words, day, workspaces } = sample
  const { name, records } = notes
  const list = new SampleList(sample, {
    name: words(name),
    workspaceId: workspaces.client,
    resourceType: 'database',
    iconClassNames: 'ti ti-notes',
    iconColor: '#ffc600',
  })
  list.add('day', ['Date', 'Datum'], 'Date')
  const entries = records.map(record => ({
    uuid: createUUID(),
    ...list.values({
      title: { text: words(record.title) },
      day: { date: day(record.day) },
      notes: { text: words(record.text), textType: record.isMarkdown ? 'markdown' : 'html' },
    }),
  }))
  list.fill(entries)
})
