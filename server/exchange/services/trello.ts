/** Trello's boards as lists: columns become stages, and cards tasks. What is archived there stays there. */
import { sortBy } from 'es-toolkit'
import type { TrelloBoard } from '#contract/list-exchange'
import { exchangeLimits } from '#contract/list-exchange'
import type { ImportedTask, ImportedTasks } from '../imported-tasks'
import { openService, type ServiceContext } from './ask-service'
import { readDue } from './dates'
import { importServices, requireService } from './settings'

interface TrelloItem {
  id: string
  name: string
  pos: number
}
interface Board {
  name: string
  lists: TrelloItem[]
  labels: { id: string; name: string; color: string | null }[]
}
interface Card extends TrelloItem {
  desc?: string
  due?: string | null
  start?: string | null
  dueComplete?: boolean
  idList: string
  idLabels?: string[]
  members?: { fullName: string }[]
  checklists?: (TrelloItem & { checkItems: (TrelloItem & { state: string; due?: string | null })[] })[]
}

const cardsAtOnce = 250
const colors: Readonly<Record<string, string>> = {
  green: '#34c77c',
  yellow: '#ffc600',
  orange: '#fb7125',
  red: '#f33149',
  purple: '#92278f',
  blue: '#0089d1',
  sky: '#43bfff',
  lime: '#a7d43d',
  pink: '#ff6ebf',
  black: '#7f7f7f',
}
/** Labels have shades, as in `green_dark`, and need no names. */
const colorOf = (color: string | null) => colors[color?.split('_')[0] ?? ''] ?? '#7f7f7f'
const nameOfLabel = ({ name, color }: Board['labels'][number]) => name.trim() || (color?.replace('_', ' ') ?? '')

/** Its first half is a time in seconds. */
const madeAt = (id: string) => new Date(Number.parseInt(id.slice(0, 8), 16) * 1000)

/** Items with dates become subtasks, since those hold dates; the other checklists stay what they are. */
function readChecklists(given: Card['checklists'] = []): Pick<ImportedTask, 'checklists' | 'subtasks'> {
  const checklists = sortBy(given, ['pos']).map(({ name, checkItems }) => ({
    name,
    items: sortBy(checkItems, ['pos']),
  }))
  const isDated = ({ items }: (typeof checklists)[number]) => items.some(({ due }) => due)
  return {
    subtasks: checklists
      .filter(isDated)
      .flatMap(({ items }) =>
        items.map(({ name, state, due }) => ({ title: name, isDone: state === 'complete', due: readDue(due) })),
      ),
    checklists: checklists
      .filter(checklist => !isDated(checklist))
      .map(({ name, items }) => ({
        name,
        items: items.map(({ name, state }) => ({ text: name, checked: state === 'complete' })),
      })),
  }
}

export function openTrello(asking: ServiceContext, token: string) {
  const { address, key } = requireService(importServices(asking.runtime).trello, 'Trello')
  const ask = openService(asking, { name: 'Trello', address: `${address}/1`, query: { key, token } })

  async function readCards(boardId: string): Promise<Card[]> {
    const cards = new Map<string, Card>()
    let before: string | undefined
    for (;;) {
      const page = await ask<Card[]>(`/boards/${boardId}/cards/visible`, {
        fields: 'name,desc,due,start,dueComplete,idList,idLabels,pos',
        checklists: 'all',
        members: true,
        member_fields: 'fullName',
        limit: cardsAtOnce,
        ...(before && { before }),
      })
      const known = cards.size
      for (const card of page) cards.set(card.id, card)
      // The newest come first. A page that brings nothing new is the end, whatever its length.
      if (page.length < cardsAtOnce || cards.size === known || cards.size > exchangeLimits.rows)
        return [...cards.values()]
      before = page.map(({ id }) => id).sort()[0]
    }
  }

  return {
    readBoards: () =>
      ask<TrelloBoard[]>('/members/me/boards', {
        filter: 'open',
        fields: 'name,idOrganization',
        organization: true,
        organization_fields: 'name,displayName',
      }),
    readBoard: (id: string) =>
      ask<Board>(`/boards/${id}`, {
        fields: 'name',
        lists: 'open',
        list_fields: 'name,pos',
        labels: 'all',
        labels_limit: 1000,
        label_fields: 'name,color',
      }),
    async readTasks(id: string, { lists, labels }: Board): Promise<ImportedTasks> {
      const columns = sortBy(lists, ['pos'])
      const placeOf = new Map(columns.map((list, place) => [list.id, place]))
      const labelNames = new Map(labels.map(label => [label.id, nameOfLabel(label)]))
      const cards = sortBy(await readCards(id), [
        ({ idList }) => placeOf.get(idList) ?? Number.POSITIVE_INFINITY,
        'pos',
      ])
      return {
        stages: columns.map(({ name }) => name),
        labels: labels
          .map(label => ({ name: nameOfLabel(label), colorHex: colorOf(label.color) }))
          .filter(({ name }) => name),
        tasks: cards.map(card => ({
          title: card.name,
          notes: card.desc,
          notesType: 'markdown',
          due: readDue(card.due, card.start),
          isDone: card.dueComplete === true,
          stage: columns[placeOf.get(card.idList) ?? -1]?.name,
          labels: card.idLabels?.flatMap(id => labelNames.get(id) ?? []),
          people: card.members?.map(({ fullName }) => fullName),
          created_at: madeAt(card.id).toISOString(),
          ...readChecklists(card.checklists),
        })),
      }
    },
  }
}
