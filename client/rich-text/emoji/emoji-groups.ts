/** All emojis by group, those that were used last before them, and the lines in which they are shown. */
import table from 'unicode-emoji-json/data-by-group.json'
import type { TextKey } from '#client/core'

export interface Emoji {
  emoji: string
  /** In English. What a search goes by. */
  name: string
}
export interface EmojiGroup {
  slug: string
  translateId: TextKey
  /** Stands for the group among the tabs. */
  icon: string
  emojis: readonly Emoji[]
}

const titles: Readonly<Record<string, TextKey>> = {
  smileys_emotion: 'SMILEYS_AND_EMOTION',
  people_body: 'PEOPLE_AND_BODY',
  animals_nature: 'ANIMALS_AND_NATURE',
  food_drink: 'FOOD_AND_DRINK',
  travel_places: 'TRAVEL_AND_PLACES',
  activities: 'ACTIVITIES.ACTIVITIES',
  objects: 'OBJECTS',
  symbols: 'SYMBOLS',
  flags: 'FLAGS',
}
const groups: readonly EmojiGroup[] = table.flatMap(({ slug, emojis }) => {
  const translateId = titles[slug]
  return translateId ? { slug, translateId, icon: emojis[0]?.emoji ?? '', emojis } : []
})
const byCharacters = new Map(groups.flatMap(({ emojis }) => emojis.map(emoji => [emoji.emoji, emoji] as const)))

export function groupsWithRecent(recent: readonly string[]): readonly EmojiGroup[] {
  const emojis = recent.flatMap(characters => byCharacters.get(characters) ?? [])
  return emojis.length
    ? [{ slug: 'recent_emojis', translateId: 'RECENTLY_USED', icon: '🕚', emojis }, ...groups]
    : groups
}

const maxRecent = 30
export const addRecent = (recent: readonly string[], chosen: string): string[] =>
  [chosen, ...recent.filter(each => each !== chosen)].slice(0, maxRecent)

export type EmojiRow = { key: string; group: string } & (
  | { type: 'group'; translateId: TextKey }
  | { type: 'emojis'; emojis: readonly Emoji[] }
)

/** A heading for each group that has some, and its emojis in lines. */
export function rowsOfGroups(all: readonly EmojiGroup[], columns: number, query = ''): EmojiRow[] {
  const wanted = query.trim().toLowerCase()
  return all.flatMap(({ slug, translateId, emojis }) => {
    const found = wanted ? emojis.filter(({ name }) => name.toLowerCase().includes(wanted)) : emojis
    const lines = Array.from({ length: Math.ceil(found.length / columns) }, (_, index): EmojiRow => {
      return {
        type: 'emojis',
        group: slug,
        key: `${slug}-${index}`,
        emojis: found.slice(index * columns, (index + 1) * columns),
      }
    })
    return lines.length ? [{ type: 'group', group: slug, key: slug, translateId }, ...lines] : []
  })
}
