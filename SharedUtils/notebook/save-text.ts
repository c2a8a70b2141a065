/**
 * What follows from a text that is saved in a notebook. Decides only: reads no store and dispatches nothing.
 * Always true: the fields of references hold what the text says, also in an entry that is new.
 */
import type { EntryValues, ListEntry, SeenTexts } from '#contract/entries'
import { toValue } from '../entries/rules'
import type { NotebookKeys } from './fields'
import {
  getReferencedBlockUuids,
  getReferencedPageTitles,
  getReferencedTaskUuids,
  getSyntaxForAlias,
  getSyntaxForTaskReference,
  parseReferences,
  renameInText,
  replaceTaskReferences,
} from './references'
import { foldTitle, isSameTitle } from './titles'

export interface TextPlan {
  /** For the entry that has the text: the text as it is stored, and what it refers to. */
  values: EntryValues
  /** Pages that the text names and that there are not yet. They are created first. */
  newPages: { uuid: string; values: EntryValues }[]
  /** Tasks whose alias somebody has changed. */
  taskTitles: { uuid: string; title: string }[]
}

export interface TextContext {
  keys: NotebookKeys
  findPageByTitle(title: string): Pick<ListEntry, 'uuid'> | undefined
  /** Undefined for a task that is gone. */
  findTaskTitle(uuid: string): string | undefined
  createUUID(): string
}

/** Several texts that are saved together: a page that two of them name is made once. */
export function planTexts(
  texts: readonly string[],
  context: TextContext,
): Omit<TextPlan, 'values'> & { values: EntryValues[] } {
  const { keys, findPageByTitle, createUUID } = context
  const newPages = new Map<string, TextPlan['newPages'][number]>()
  const taskTitles: TextPlan['taskTitles'] = []
  function pageUuidFor(title: string): string {
    const page = findPageByTitle(title) ?? newPages.get(foldTitle(title))
    if (page) return page.uuid
    const uuid = createUUID()
    newPages.set(foldTitle(title), { uuid, values: { ...toValue(keys.text, title), ...toValue(keys.connected, true) } })
    return uuid
  }

  const values = texts.map((given): EntryValues => {
    const text = replaceTaskReferences(
      given,
      ({ uuid, alias }) => {
        const title = context.findTaskTitle(uuid)
        // A title of several lines is shown on one.
        const given = alias?.trim()
        if (given && title !== undefined && getSyntaxForAlias(given) !== getSyntaxForAlias(title.trim()))
          taskTitles.push({ uuid, title: given })
        return getSyntaxForTaskReference(uuid)
      },
      { allowEmptyAlias: true },
    )
    const mentioned = new Set([...getReferencedPageTitles(text).map(pageUuidFor), ...getReferencedBlockUuids(text)])
    return {
      ...toValue(keys.text, text),
      ...toValue(keys.mentions, [...mentioned]),
      ...toValue(keys.tasks, getReferencedTaskUuids(text)),
    }
  })
  return { values, newPages: [...newPages.values()], taskTitles }
}

export function planText(text: string, context: TextContext): TextPlan {
  const { values, ...rest } = planTexts([text], context)
  return { values: values[0] ?? {}, ...rest }
}

/** How a text is shown to whoever edits it: behind each task stands its present title. */
export const showTaskTitles = (text: string, findTaskTitle: TextContext['findTaskTitle']): string =>
  replaceTaskReferences(
    text,
    ({ uuid }) => {
      const title = findTaskTitle(uuid)
      return getSyntaxForTaskReference(uuid) + (title === undefined ? '' : getSyntaxForAlias(title))
    },
    { allowEmptyAlias: true },
  )

/** The new texts of all entries that name the page by its old title. The page itself is not among them. */
export function planRename(
  { page, title }: { page: ListEntry; title: string },
  referring: readonly ListEntry[],
  { text }: Pick<NotebookKeys, 'text'>,
): { uuid: string; values: EntryValues & SeenTexts }[] {
  const oldTitle = page[text] ?? ''
  // A name that is no name leads nowhere.
  if (isSameTitle(oldTitle, '') || isSameTitle(title, '')) return []
  return referring.flatMap(entry => {
    const renamed = renameInText(entry[text] ?? '', oldTitle, title)
    return entry.uuid === page.uuid || renamed === entry[text]
      ? []
      : { uuid: entry.uuid, values: { ...toValue(text, renamed), seen: toValue(text, entry[text]) } }
  })
}

/** Whether saving the text can change more than the text. */
export const hasReferences = (text: string): boolean => parseReferences(text).length > 0
