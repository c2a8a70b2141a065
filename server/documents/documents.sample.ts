import * as Y from 'yjs'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { fragmentName } from '#shared/documents/content'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import { createComment } from '../activities/comments'
import { heldLists } from '../entries/held-lists'
import { rebrand as content } from '../sample/content'
import { defineSample } from '../sample/define-sample'
import type { Text } from '../sample/texts'
import { writeContent } from './documents'

type Part = string | Y.XmlElement | { text: string; marks: object }

function write(name: string, attributes: Record<string, unknown>, parts: readonly Part[]): Y.XmlElement {
  const element = new Y.XmlElement(name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, value as string)
  const children: (Y.XmlElement | Y.XmlText)[] = []
  /** Neighbouring words are one text, whatever their marks. */
  let words: { insert: string; attributes: object }[] = []
  const finishText = () => {
    if (!words.length) return
    const text = new Y.XmlText()
    text.applyDelta(words)
    children.push(text)
    words = []
  }
  for (const part of parts) {
    if (part instanceof Y.XmlElement) {
      finishText()
      children.push(part)
    } else if (typeof part === 'string') words.push({ insert: part, attributes: {} })
    else words.push({ insert: part.text, attributes: part.marks })
  }
  finishText()
  element.insert(0, children)
  return element
}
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

// biome-ignore format: a row a row
const weeks: readonly (readonly Text[])[] = [
  [['When', 'Wann'], ['What happens', 'Was geschieht'], ['Who', 'Wer']],
  [['First week', 'Erste Woche'], ['Print test on kraft paper, two origins', 'Probedruck auf Kraftpapier, zwei Herkünfte'], ['Tomasz', 'Tomasz']],
  [['Second week', 'Zweite Woche'], ['First run of 4,000 bags arrives at the roastery', 'Die ersten 4.000 Tüten kommen in die Rösterei'], ['Amira', 'Amira']],
  [['Third week', 'Dritte Woche'], ['Photo shoot, the café opens at eight', 'Fotos, das Café öffnet um acht'], ['Jonas', 'Jonas']],
]

/** The plan for the launch, which everybody writes on. A colleague asks about a passage of it. */
export default defineSample(({ act, call, database, now, people, words, workspaces, lists }) => {
  const { id } = act(
    'CREATE_WORKSPACE',
    {},
    {
      name: words(['Launch plan', 'Plan für den Start']),
      resourceType: 'document',
      parentWorkspaceId: workspaces.client,
    },
  )
  const workspaceId = id as number
  const { listId } = lists.rebrand
  const title = content.tasks.find(({ title: [name] }) => name.startsWith('Label system'))?.title as Text
  const task = [...heldLists(database).open(listId).values()].find(
    ({ displayString }) => displayString === words(title),
  )
  const passage = words(['All eight origins change on the same day', 'Alle acht Herkünfte wechseln am selben Tag'])
  const message = words([
    'Sidamo is not roasted until next month. Seven first, or do we wait?',
    'Sidamo wird erst nächsten Monat geröstet. Erst sieben, oder warten wir?',
  ])
  const commentUuid = createUUID()

  const doc = new Y.Doc()
  doc.getXmlFragment(fragmentName).push([
    heading(1, words(['Launch of the new Kestrel bags', 'Start der neuen Kestrel-Tüten'])),
    paragraph(
      words([
        'The new look reaches the shelves in one week, so that nobody sees old and new side by side. ',
        'Der neue Auftritt kommt in einer Woche in die Regale, damit niemand Alt neben Neu sieht. ',
      ]),
      {
        text: passage,
        marks: {
          commentMark: { commentUuid, message, class: 'tavrik-document-editor-comment-extension' },
        },
      },
      words([', and the café on Harbour Street opens with them.', ', und das Café am Hafen eröffnet mit ihnen.']),
    ),
    paragraph(
      words([
        'Regulars hear it first. They get a card with their last order in the old bag, and a sample of the new one.',
        'Stammgäste erfahren es zuerst. Mit ihrer letzten alten Tüte bekommen sie eine Karte und eine Probe der neuen.',
      ]),
    ),
    heading(2, words(['Week by week', 'Woche für Woche'])),
    table(weeks.map(row => row.map(words))),
    heading(2, words(['Before we print', 'Vor dem Druck'])),
    bullets(
      [
        words(['Kestrel signs the proof of ', 'Kestrel unterschreibt den Abzug von ']),
        ...(task ? [write('badge', { type: 'entry', listId: String(listId), uuid: task.uuid }, [])] : []),
      ],
      [
        words(['The stamp field is ', 'Das Stempelfeld ist ']),
        { text: words(['18 mm wide', '18 mm breit']), marks: { highlight: { color: '#34c77c' } } },
        words([' on every size.', ', auf jeder Größe.']),
      ],
    ),
    heading(2, words(['What we do not do', 'Was wir nicht tun'])),
    paragraph(
      words([
        'No countdown and no discount. The coffee is the same, and the bag should say so.',
        'Kein Countdown und kein Rabatt. Der Kaffee ist derselbe, und die Tüte soll das sagen.',
      ]),
    ),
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
