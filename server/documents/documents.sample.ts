import * as Y from 'yjs'
import type { RichText } from '#contract/documents'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { openDocument, textIn } from '#shared/documents/lines'
import { writeBlocks } from '#shared/documents/make-text'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { createComment } from '../activities/comments'
import { heldLists } from '../entries/held-lists'
import { defineSample } from '../sample/define-sample'
import type { TextKey } from '../texts'
import { writeContent } from './documents'

type Part = string | RichText
const write = (type: string, attrs: Record<string, unknown>, parts: readonly Part[]): RichText => ({
  type,
  attrs,
  content: parts.map(part => (typeof part === 'string' ? { type: 'text', text: part } : part)),
})
const marked = (text: string, type: string, attrs: object): RichText => ({
  type: 'text',
  text,
  marks: [{ type, attrs }],
})
const paragraph = (...parts: Part[]) => write('paragraph', { textAlign: 'left' }, parts)
const heading = (level: number, words: string) => write('heading', { level, textAlign: 'left' }, [words])
const bullets = (...items: Part[][]) =>
  write(
    'bulletList',
    {},
    items.map(item => write('listItem', {}, [paragraph(...item)])),
  )
const table = ([head = [], ...rows]: string[][]) => {
  const row = (cell: string) => (words: readonly string[]) =>
    write(
      'tableRow',
      {},
      words.map(each => write(cell, { colspan: 1, rowspan: 1 }, [paragraph(each)])),
    )
  return write('table', {}, [row('tableHeader')(head), ...rows.map(row('tableCell'))])
}

const weeks = [
  ['SAMPLES.FIRST_WEEK', 'SAMPLES.PRINT_TEST_FOR_TWO_ORIGINS', 'Tomasz'],
  ['SAMPLES.SECOND_WEEK', 'SAMPLES.FIRST_RUN_ARRIVES', 'Amira'],
  ['SAMPLES.THIRD_WEEK', 'SAMPLES.PHOTO_SHOOT_AND_OPENING', 'Jonas'],
] as const satisfies readonly [when: TextKey, what: TextKey, who: string][]

/** Stands for the card of a task among the words around it. */
const place = '\n'

/** The plan for the launch, which everybody writes on. A colleague asks about a passage of it. */
export default defineSample(({ act, call, database, now, people, translate, workspaces, lists }) => {
  const { id } = act(
    'CREATE_WORKSPACE',
    {},
    {
      name: translate('SAMPLES.LAUNCH_PLAN'),
      resourceType: 'document',
      parentWorkspaceId: workspaces.client,
    },
  )
  const workspaceId = id
  const { listId } = lists.rebrand
  const title = translate('SAMPLES.LABEL_SYSTEM_FOR_250_G_BAGS')
  const task = [...heldLists(database).open(listId).values()].find(({ displayString }) => displayString === title)
  /** Some words of a text are marked in it. */
  const split = (key: TextKey) => translate(key).split(/<\/?mark>/) as [before: string, marked: string, after: string]
  const [beforePassage, passage, afterPassage] = split('SAMPLES.THE_NEW_LOOK_REACHES_THE_SHELVES')
  const [beforeWidth, width, afterWidth] = split('SAMPLES.THE_STAMP_FIELD_IS_WIDER')
  const [beforeTask = '', afterTask = ''] = translate('SAMPLES.KESTREL_SIGNS_THE_PROOF', { task: place }).split(place)
  const message = translate('SAMPLES.ONE_ORIGIN_IS_NOT_ROASTED_YET')
  const commentUuid = createUUID()

  const doc = openDocument()
  writeBlocks(textIn(doc), [
    heading(1, translate('SAMPLES.LAUNCH_OF_THE_NEW_BAGS')),
    paragraph(
      beforePassage,
      marked(passage, 'commentMark', { commentUuid, message, class: 'tavrik-document-editor-comment-extension' }),
      afterPassage,
    ),
    paragraph(translate('SAMPLES.REGULARS_HEAR_IT_FIRST')),
    heading(2, translate('SAMPLES.WEEK_BY_WEEK')),
    table([
      [translate('SAMPLES.WHEN'), translate('SAMPLES.WHAT_HAPPENS'), translate('SAMPLES.WHO')],
      ...weeks.map(([when, what, who]) => [translate(when), translate(what), who]),
    ]),
    heading(2, translate('SAMPLES.BEFORE_WE_PRINT')),
    bullets(
      [
        beforeTask,
        ...(task ? [write('badge', { type: 'entry', listId: String(listId), uuid: task.uuid }, [])] : []),
        afterTask,
      ].filter(Boolean),
      [beforeWidth, marked(width, 'highlight', { color: '#34c77c' }), afterWidth],
    ),
    heading(2, translate('SAMPLES.WHAT_WE_DO_NOT_DO')),
    paragraph(translate('SAMPLES.NO_COUNTDOWN_AND_NO_DISCOUNT')),
  ])
  writeContent(database, workspaceId, Y.encodeStateAsUpdate(doc))

  const afterwards = new Date(Date.parse(now) + 1).toISOString()
  return createComment({
    ...call,
    now: afterwards,
    caller: { user: readAccount(database, people.tomasz) },
    identifiers: { workspaceId, uuid: commentUuid },
    payload: {
      message,
      enrichments: [
        { uuid: createUUID(), type: enrichmentTypes.DOCUMENT_COMMENT, created_at: afterwards, data: { text: passage } },
      ],
    },
  }).changes
})
