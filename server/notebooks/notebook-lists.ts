/** What a notebook is made of: a list of pages and blocks, and one of the tasks that they name. */
import type { PayloadOf } from '#contract/define'
import type { Workspace } from '#contract/lists'
import type { ElementResourceRole } from '#shared/constants/data-model/resources'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import type { ActionCall } from '../action'

const english = {
  notesList: 'Notes',
  taskList: 'Tasks',
  subpages: 'Blocks',
  mentions: 'Refers to',
  mentionsMirror: 'Referred to by',
  attachedTasks: 'Tasks',
  attachedTasksMirror: 'Notes that name it',
  diaryDate: 'Diary date',
  contentVerifiedAt: 'Content confirmed',
}
const german: typeof english = {
  notesList: 'Notizen',
  taskList: 'Aufgaben',
  subpages: 'Blöcke',
  mentions: 'Verweist auf',
  mentionsMirror: 'Verwiesen von',
  attachedTasks: 'Aufgaben',
  attachedTasksMirror: 'Notizen dazu',
  diaryDate: 'Tagebuchdatum',
  contentVerifiedAt: 'Inhalt bestätigt',
}
type Role = Exclude<keyof typeof english, 'notesList' | 'taskList'> & ElementResourceRole

/** Both lists, with the fields by whose roles the app finds what it needs. */
export function addNotebookLists(
  { act, user }: Pick<ActionCall<'CREATE_WORKSPACE'>, 'act' | 'user'>,
  { id, ownerAppType }: Workspace,
): void {
  const texts = user.settings?.language === 'de' ? german : english
  const addList = (resourceType: 'notesList' | 'taskList', more: Partial<PayloadOf<'CREATE_LIST'>> = {}) =>
    act(
      'CREATE_LIST',
      {},
      {
        ...more,
        workspaceId: id as number,
        name: texts[resourceType],
        resourceType,
        ownerAppType: ownerAppType ?? undefined,
      },
    )
  const notes = addList('notesList', { defaultViewModus: viewTypes.OUTLINE })
  const tasks = addList('taskList')

  const uuids = { mentions: createUUID(), mentionsMirror: createUUID(), tasks: createUUID(), notes: createUUID() }
  const addField = (
    list: typeof notes,
    resourceRole: Role,
    type: FieldTypeName,
    { uuid = createUUID(), ...elementData }: { uuid?: string; childListUUID?: string; mirrorElementUUID?: string } = {},
  ) =>
    act(
      'CREATE_LIST_ELEMENT',
      { listId: list.id, uuid },
      { name: texts[resourceRole], elementcategory: elementcategoriesByName[type].id, resourceRole, elementData },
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
