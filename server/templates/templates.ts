/**
 * The templates of the gallery: published lists of the system account, a set for each language that there are texts in.
 * They are made when somebody first asks for them, each in a transaction of its own, so that neither the start of the
 * server nor anybody else's request waits for all of them.
 */
import type { AnswerOf } from '#contract/define'
import type { Template, TemplateCategory } from '#contract/templates'
import type { User } from '#contract/users'
import { dayLength } from '#shared/dates/zones'
import { getLanguageForTag, type LanguageKey } from '#shared/formats/languages'
import { readListsIn } from '../lists/changing'
import { log } from '../log'
import type { Runtime } from '../runtime'
import type { SampleListContext } from '../sample/lists'
import { defineService } from '../service'
import { type TextKey, type Translate, translatorIn } from '../texts'
import { openSystemAccount } from './account'
import { finance } from './content/finance'
import { people } from './content/people'
import { projects } from './content/projects'
import { sales } from './content/sales'
import { moveDates } from './keep-dates-near'
import { type MadeList, makeTemplateList } from './make-list'
import { type CategoryName, categories, type TemplateContent } from './template-content'

export const allTemplates: readonly TemplateContent[] = [...projects, ...sales, ...people, ...finance]

type Answer = AnswerOf<'GET templates'>

interface TemplateRow {
  number: number
  workspaceId: number
  /** Of a template that is one list. */
  listId: number | null
  dated_on: number
}

const ofSingleLists: TextKey = 'SAMPLES.TEMPLATES'
const uuidOf = (kind: 'a' | 'b', number: number) => `00000000-0000-4000-${kind}000-${String(number).padStart(12, '0')}`
const today = () => Math.floor(Date.now() / dayLength)

export const templates = defineService((runtime: Runtime) => {
  const { database } = runtime
  const underway = new Map<LanguageKey, Promise<readonly string[]>>()

  const readRows = (language: LanguageKey) =>
    new Map(
      (database.prepare('SELECT * FROM templates WHERE language = ?').all(language) as unknown as TemplateRow[]).map(
        row => [row.number, row],
      ),
    )

  /** All lists of templates that are one list lie in one workspace. */
  function openSharedWorkspace({ act, translate }: SampleListContext, language: LanguageKey): number {
    const row = database
      .prepare('SELECT workspaceId FROM templates WHERE language = ? AND listId IS NOT NULL')
      .get(language) as Pick<TemplateRow, 'workspaceId'> | undefined
    return row?.workspaceId ?? act('CREATE_WORKSPACE', {}, { name: translate(ofSingleLists) }).id
  }

  function make(content: TemplateContent, language: LanguageKey): Promise<void> {
    const account = openSystemAccount(database)
    const user: User = { ...account, settings: { ...account.settings, language } as User['settings'] }
    return runtime.writeAs({ user })(({ act, now }) => {
      const making: SampleListContext = { act, now, database, translate: translatorIn(language) }
      const isOneList = content.lists.length === 1
      const workspaceId = isOneList
        ? openSharedWorkspace(making, language)
        : act('CREATE_WORKSPACE', {}, { name: making.translate(content.name) }).id
      let made: MadeList | undefined
      for (const list of content.lists) made = makeTemplateList(making, workspaceId, list, made)
      database
        .prepare('INSERT INTO templates (number, language, workspaceId, listId, dated_on) VALUES (?, ?, ?, ?, ?)')
        .run(content.number, language, workspaceId, isOneList ? made?.list.listId : null, today())
      return { result: undefined }
    })
  }

  function bringNear({ number, workspaceId, listId, dated_on }: TemplateRow, language: LanguageKey): Promise<void> {
    const days = Math.floor((today() - dated_on) / 7) * 7
    const listIds = listId ? [listId] : readListsIn(database, workspaceId).map(({ id }) => id)
    return runtime.writeAs({ user: openSystemAccount(database) })(({ act }) => {
      for (const id of listIds) moveDates(act, database, id, days)
      database
        .prepare('UPDATE templates SET dated_on = dated_on + ? WHERE number = ? AND language = ?')
        .run(days, number, language)
      return { result: undefined }
    })
  }

  /** Answers with what could not be made. */
  async function prepare(language: LanguageKey): Promise<readonly string[]> {
    const rows = readRows(language)
    const errors: string[] = []
    for (const content of allTemplates) {
      const row = rows.get(content.number)
      try {
        if (!row) await make(content, language)
        else if (today() - row.dated_on >= 7) await bringNear(row, language)
      } catch (error) {
        log('Making a template', error)
        errors.push(`${translatorIn('en')(content.name)}: ${error instanceof Error ? error.message : 'unknown'}`)
      }
    }
    return errors
  }
  function prepareOnce(language: LanguageKey): Promise<readonly string[]> {
    const preparing = underway.get(language) ?? prepare(language).finally(() => underway.delete(language))
    underway.set(language, preparing)
    return preparing
  }

  return {
    async read(given: string | null | undefined): Promise<Required<Answer>> {
      const language = getLanguageForTag(given ?? '')
      const translate = translatorIn(language)
      const templateErrors = [...(await prepareOnce(language))]
      const rows = readRows(language)
      const shown = allTemplates.flatMap((content): Template[] => {
        const row = rows.get(content.number)
        if (!row) return []
        const lists = readListsIn(database, row.workspaceId)
          .filter(({ id, isPublic }) => isPublic && (row.listId === null || id === row.listId))
          .map(({ id, shortId, name }) => ({ id: id, shortId: shortId as string, name, isPublic: true }))
        const [first] = lists
        if (!first) {
          templateErrors.push(`${translatorIn('en')(content.name)}: its list is archived, or not public any more`)
          return []
        }
        return [
          {
            id: content.number,
            uuid: uuidOf('a', content.number),
            name: translate(content.name),
            description: translate(content.description),
            categoryUUIDReferences: content.categories.map(name => uuidOf('b', categories[name].number)),
            cover: content.cover,
            color: content.color,
            ...(row.listId ? { listToClone: first } : { workspaceToClone: { id: row.workspaceId, lists } }),
          },
        ]
      })
      return { templates: shown, categoryDetails: describeCategories(shown, translate), templateErrors }
    },
  }
})

const describeCategories = (shown: readonly Template[], translate: Translate): TemplateCategory[] =>
  (Object.keys(categories) as CategoryName[]).map(name => {
    const { number, title, iconClassNames } = categories[name]
    const uuid = uuidOf('b', number)
    const templateUUIDReferences = shown.flatMap(template =>
      template.categoryUUIDReferences.includes(uuid) ? template.uuid : [],
    )
    return { id: number, uuid, title: translate(title), icon: [], listId: null, iconClassNames, templateUUIDReferences }
  })
