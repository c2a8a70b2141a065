import type { NewEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import type { FormerNode } from '#shared/views/former-map'
import type { NodeOffset } from '#shared/views/map-nodes'
import { viewTypes } from '#shared/views/view-types'
import type { Colleague } from '../sample/content'
import { defineSample, type SampleWorkspaces } from '../sample/define-sample'
import { SampleList } from '../sample/lists'
import type { Text } from '../sample/texts'

interface Idea {
  title: Text
  /** From the idea that it hangs on. */
  at?: readonly [x: number, y: number]
  owner?: Colleague
  color?: string
  ideas?: readonly Idea[]
}

// biome-ignore format: a record a row
const ideas: readonly Idea[] = [
  { title: ['In the shops', 'In den Läden'], at: [284, -220], color: '#6e40e2', ideas: [
    { title: ['Window full of real leaves', 'Schaufenster voller Laub'], at: [284, -98], owner: 'me' },
    { title: ['A stamp for every origin', 'Ein Stempel für jede Herkunft'], at: [284, 0], owner: 'amira' },
    { title: ['Umbrellas to borrow', 'Schirme zum Ausleihen'], at: [284, 98] },
  ] },
  { title: ['Online', 'Im Netz'], at: [284, 40], color: '#43bfff', ideas: [
    { title: ['One roast in forty seconds', 'Eine Röstung in vierzig Sekunden'], at: [284, -40], owner: 'jonas' },
    { title: ['Recipes by regulars', 'Rezepte von Stammgästen'], at: [284, 62] },
  ] },
  { title: ['On the bag', 'Auf der Tüte'], at: [284, 230], color: '#fb7125', ideas: [
    { title: ['Sleeve in four autumn colours', 'Banderole in vier Herbstfarben'], at: [284, -20], owner: 'amira' },
    { title: ['Tin for 500 g', 'Dose für 500 g'], at: [284, 82], owner: 'tomasz' },
  ] },
  { title: ['With neighbours', 'Mit Nachbarn'], at: [-284, -150], color: '#ed008a', ideas: [
    { title: ['Plum cake from next door', 'Pflaumenkuchen von nebenan'], at: [-284, -40], owner: 'me' },
    { title: ['Read and sip in the bookshop', 'Lesen und Kaffee in der Buchhandlung'], at: [-284, 62] },
  ] },
  { title: ['Evenings', 'Abende'], at: [-284, 120], color: '#a7d43d', ideas: [
    { title: ['Tasting by candlelight', 'Verkostung bei Kerzenlicht'], at: [-284, -40], owner: 'jonas' },
    { title: ['Open day in the roastery', 'Offener Tag in der Rösterei'], at: [-284, 62], owner: 'tomasz' },
  ] },
]
// biome-ignore format: a record a row
const loose: readonly Text[] = [
  ['Loyalty card', 'Treuekarte'],
  ['Sound for the teaser', 'Ton für die Vorschau'],
  ['Sticker sheet for the shops', 'Aufkleberbogen für die Läden'],
  ['Coasters from leftover kraft', 'Untersetzer aus Kraftpapierresten'],
]

const coffee: Text = ['Coffee', 'Kaffee']
// biome-ignore format: a record a row
const flavours: readonly Idea[] = [
  { title: ['Fruit', 'Frucht'], at: [300, -150], color: '#ed008a', ideas: [
    { title: ['Blackcurrant', 'Schwarze Johannisbeere'], at: [290, -50] },
    { title: ['Lime', 'Limette'], at: [290, 50] },
  ] },
  { title: ['Flowers', 'Blüten'], at: [300, 110], color: '#6e40e2', ideas: [
    { title: ['Jasmine', 'Jasmin'], at: [290, 0] },
  ] },
  { title: ['Nuts', 'Nüsse'], at: [-300, -90], color: '#fb7125', ideas: [
    { title: ['Hazelnut', 'Haselnuss'], at: [-290, -50] },
    { title: ['Almond', 'Mandel'], at: [-290, 50] },
  ] },
  { title: ['Sugar', 'Zucker'], at: [-300, 130], color: '#ffb900', ideas: [
    { title: ['Caramel', 'Karamell'], at: [-290, 0] },
  ] },
]

/** Drawn years ago, as a map of the former kind. New ones are no longer offered. */
function addFormerMap(sample: SampleWorkspaces): void {
  const { act, words, workspaces } = sample
  const list = new SampleList(sample, {
    name: words(['Flavours', 'Aromen']),
    description: words(['Words for what we taste.', 'Wörter für das, was wir schmecken.']),
    itemName: words(['Flavour', 'Aroma']),
    itemNamePlural: words(['Flavours', 'Aromen']),
    resourceType: 'database',
    workspaceId: workspaces.client,
    iconClassNames: 'ti ti-coffee',
    iconColor: '#ed008a',
  })
  const entries: NewEntry[] = []
  const nodeIdToEntryUuidMap: Record<string, string> = {}
  const draw = ({ title, at, color: ownColor, ideas: below = [] }: Idea, inherited?: string): FormerNode => {
    const [id, uuid, branchColor] = [createUUID(), createUUID(), ownColor ?? inherited]
    nodeIdToEntryUuidMap[id] = uuid
    entries.push({ uuid, ...list.values({ title: { text: words(title) } }) })
    return {
      ...{ id, foldChildren: false, offset: { x: at?.[0] ?? 0, y: at?.[1] ?? 0 } },
      ...(branchColor && { branchColor }),
      children: below.map(idea => draw(idea, branchColor)),
    }
  }
  const root = draw({ title: coffee, ideas: flavours })
  const mindmapDocument = { id: createUUID(), mindmap: { root }, dimensions: { x: 4000, y: 2000 }, autosave: false }
  list.fill(entries)
  list.add('map', ['Map', 'Karte'], 'Hierarchy', { mindmapData: { mindmapDocument, nodeIdToEntryUuidMap } })
  const view = { name: words(['Flavour map', 'Aromakarte']), type: viewTypes.MINDMAP, isPublic: true }
  const settings = { selectedHierarchyListElementId: list.field('map').id }
  act('CREATE_LIST_VIEW', { listId: list.listId, uuid: createUUID() }, { ...view, settings })
}

/** What comes to mind for the next season, as a map that grows. */
export default defineSample(sample => {
  const { act, people, words, workspaces } = sample
  const list = new SampleList(sample, {
    name: words(['Autumn campaign', 'Herbstkampagne']),
    description: words(['Everything that comes to mind.', 'Alles, was uns einfällt.']),
    itemName: words(['Idea', 'Idee']),
    itemNamePlural: words(['Ideas', 'Ideen']),
    resourceType: 'taskList',
    workspaceId: workspaces.client,
    iconClassNames: 'ti ti-leaf',
    iconColor: '#fb7125',
  })
  const nodePositions: Record<string, NodeOffset> = {}
  const branchColors: Record<string, string> = {}
  const leaves: NewEntry[] = []
  const branches: (NewEntry & { uuid: string })[] = []

  const write = (title: Text, isOnMap: boolean, owner?: Colleague) => ({
    uuid: createUUID(),
    ...list.values({
      title: { text: words(title) },
      subtasks: { connected: isOnMap },
      assignments: { persons: owner && [people[owner]] },
    }),
  })
  const grow = ({ title, at = [0, 0], owner, color, ideas: below = [] }: Idea): string => {
    const references = below.map(grow)
    const entry = write(title, true, owner)
    const [x, y] = at
    nodePositions[entry.uuid] = { x, y }
    if (color) branchColors[entry.uuid] = color
    // An entry can only name what is there before it.
    if (references.length) branches.push({ ...entry, ...list.values({ subtasks: { connected: true, references } }) })
    else leaves.push(entry)
    return entry.uuid
  }
  ideas.forEach(grow)
  list.fill([...leaves, ...loose.map(title => write(title, false))])
  for (const branch of branches) act('CREATE_LIST_ENTRY', { listId: list.listId, uuid: branch.uuid }, branch)

  const map = { name: words(['Mind map', 'Karte']), type: viewTypes.MINDMAP_V2, isPublic: true }
  const settings = { nodePositions, branchColors, maxNumberOfElementsInBadge: 3 }
  act('CREATE_LIST_VIEW', { listId: list.listId, uuid: createUUID() }, { ...map, settings })
  addFormerMap(sample)
  return []
})
