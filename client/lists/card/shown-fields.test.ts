/*
 * Checks how the tick, the stage and the limit on fields together decide what a card shows below
 * its title.
 */
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { aList, anEntry, taskFields } from '#shared/entries/testing'
import { getTaskData } from '#shared/tasks/tasks'
import { getShownFields } from './shown-fields'

const taskData = getTaskData({ list: aList(), listElements: taskFields })
const listElements = taskFields.filter(({ uuid }) => ['title', 'stage', 'people', 'due'].includes(uuid))

// A limit of 2 leaves one place, as the title counts. With a tick the stage needs no place, so
// people keep theirs, and the stage is dropped only where the tick says it. Without a tick the
// stage takes the place.
test.each([
  { what: 'its people where the tick says the stage', stage: 1, hasTick: true, shown: ['people'] },
  {
    what: 'its people also beside a stage that the tick does not say',
    stage: 2,
    hasTick: true,
    shown: ['stage', 'people'],
  },
  { what: 'its stage alone where there is no tick', stage: 1, hasTick: false, shown: ['stage'] },
])('a card with room for one field shows $what', ({ stage, hasTick, shown }) => {
  const entry = anEntry('Town hall', { stage_categories: [stage], people_persons: [7] } as Partial<ListEntry>)
  const fields = getShownFields({ listElements, entry, taskData, hasTick, maxListElements: 2 })
  expect(fields.map(({ uuid }) => uuid)).toEqual(shown)
})
