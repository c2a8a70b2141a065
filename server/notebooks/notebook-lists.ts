/** What a notebook is made of: a list of pages and blocks, and one of the tasks that they name. */
import type { PayloadOf } from '#contract/define'
import type { Workspace } from '#contract/lists'
import type { ElementResourceRole } from '#shared/constants/data-model/resources'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import type { ActionCall } from '../action'
import { type TextKey, translatorFor } from '../texts'

const names = {
  subpages: 'FIRST_FIELDS.SUBPAGES',
  mentions: 'FIRST_FIELDS.MENTIONS',
  mentionsMirror: 'FIRST_FIELDS.MENTIONS_MIRROR',
  attachedTasks: 'FIRST_FIELDS.ATTACHED_TASKS',
  attachedTasksMirror: 'FIRST_FIELDS.ATTACHED_TASKS_MIRROR',
  diaryDate: 'FIRST_FIELDS.DIARY_DATE',
  contentVerifiedAt: 'FIRST_FIELDS.CONTENT_VERIFIED_AT',
} as const satisfies { [Role in ElementResourceRole]?: TextKey }

/** Both lists, with the fields by whose roles the app finds what it needs. */
export function addNotebookLists(
  { act, user }: Pick<ActionCall<'CREATE_WORKSPACE'>, 'act' | 'user'>,
  { id, ownerAppType }: Workspace,
): void {
  const translate = translatorFor(user)
  const addList = (resourceType: 'notesList' | 'taskList', more: Partial<PayloadOf<'CREATE_LIST'>> = {}) =>
    act(
      'CREATE_LIST',
      {},
      {
        ...more,
        workspaceId: id,
        name: translate(resourceType === 'notesList' ? 'FIRST_LISTS.NOTES' : 'FIRST_LISTS.TASKS'),
        resourceType,
        ownerAppType: ownerAppType ?? undefined,
      },
    )
  const notes = addList('notesList', { defaultViewModus: viewTypes.OUTLINE })
  const tasks = addList('taskList')

  const uuids = { mentions: createUUID(), mentionsMirror: createUUID(), tasks: createUUID(), notes: createUUID() }
  const addField = (
    list: typeof notes,
    resourceRole: keyof typeof names,
    type: FieldTypeName,
    { uuid = createUUID(), ...elementData }: { uuid?: string; childListUUID?: string; mirrorElementUUID?: string } = {},
  ) =>
    act(
      'CREATE_LIST_ELEMENT',
      { listId: list.id, uuid },
      {
        name: translate(names[resourceRole]),
        elementcategory: elementcategoriesByName[type].id,
        resourceRole,
        elementData,
      },
    )
  addField(notes, 'subpages', 'Subentries')
  const toNotes = { childListUUID: notes.uuid }
  addField(notes, 'mentions', 'References', {
    uuid: uuids.mentions,
    ...toNotes,
    mirrorElementUUID: uuids.mentionsMirror,
  })
  addField(notes, 'mentionsMirror', 'References', {
    uuid: uuids.mentionsMirror,
    ...toNotes,
    mirrorElementUUID: uuids.mentions,
  })
  addField(notes, 'attachedTasks', 'References', {
    uuid: uuids.tasks,
    childListUUID: tasks.uuid,
    mirrorElementUUID: uuids.notes,
  })
  addField(tasks, 'attachedTasksMirror', 'References', {
    uuid: uuids.notes,
    ...toNotes,
    mirrorElementUUID: uuids.tasks,
  })
  addField(notes, 'diaryDate', 'Date')
  addField(notes, 'contentVerifiedAt', 'Date')
}
