/** Which field of a notebook's notes list holds what. The fields are found by the parts that they play. */
import type { ListElement } from '#contract/lists'
import type { ElementResourceRole } from '../constants/data-model/resources'
import { subentryKeysOf } from '../entries/subentry-paths'

const roleOf = {
  /** The text of a block, and the title of a page. */
  primaryElement: 'title',
  /** The tree of pages and blocks. */
  subentriesElement: 'subpages',
  /** The pages and blocks that an entry's text refers to. */
  selfReferencingElement: 'mentions',
  /** The entries whose texts refer to this one. */
  selfReferencingMirrorElement: 'mentionsMirror',
  filesElement: 'files',
  /** The tasks that an entry's text refers to. */
  taskElement: 'attachedTasks',
  diaryDateElement: 'diaryDate',
  /** When somebody last confirmed what a page says. */
  contentVerifiedAtElement: 'contentVerifiedAt',
} as const satisfies Record<string, ElementResourceRole>

/** Absent where somebody has archived the field. */
export type NotebookElements = { readonly [Name in keyof typeof roleOf]: ListElement | undefined }

export function findNotebookElements(listElements: readonly ListElement[]): NotebookElements {
  const find = (role: ElementResourceRole) => listElements.find(({ resourceRole }) => resourceRole === role)
  const found = Object.fromEntries(Object.entries(roleOf).map(([name, role]) => [name, find(role)]))
  return { ...(found as NotebookElements), primaryElement: listElements.find(({ isPrimary }) => isPrimary) }
}

/** The name of one of an entry's values. */
export const getElementKey = <Key extends string>({ uuid }: Pick<ListElement, 'uuid'>, valueKey: Key) =>
  `${uuid}_${valueKey}` as const

export type NotebookKeys = ReturnType<typeof notebookKeysOf>

/** The names of all values that pages and blocks have. A missing field has names that no entry uses. */
export function notebookKeysOf(elements: NotebookElements) {
  const uuidOf = (name: keyof NotebookElements) => elements[name] ?? { uuid: `no-${name}` }
  return {
    text: getElementKey(uuidOf('primaryElement'), 'text'),
    /** `references` names the children, `parents` the ancestors from the page down. */
    ...subentryKeysOf(uuidOf('subentriesElement')),
    mentions: getElementKey(uuidOf('selfReferencingElement'), 'references'),
    mentionedBy: getElementKey(uuidOf('selfReferencingMirrorElement'), 'references'),
    tasks: getElementKey(uuidOf('taskElement'), 'references'),
    filesData: getElementKey(uuidOf('filesElement'), 'filesData'),
    diaryDate: getElementKey(uuidOf('diaryDateElement'), 'date'),
    contentVerifiedAt: getElementKey(uuidOf('contentVerifiedAtElement'), 'date'),
  } as const
}
