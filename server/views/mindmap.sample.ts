import type { NewEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import type { FormerNode } from '#shared/views/former-map'
import type { NodeOffset } from '#shared/views/map-nodes'
import { viewTypes } from '#shared/views/view-types'
import type { Colleague } from '../sample/content'
import { defineSample, type SampleWorkspaces } from '../sample/define-sample'
import { SampleList } from '../sample/lists'
import type { TextKey } from '../texts'

interface Idea {
  title: TextKey
  /** From the idea that it hangs on. */
  at?: readonly [x: number, y: number]
  owner?: Colleague
  color?: string
  ideas?: readonly Idea[]
}

// biome-ignore format: a record a row
const ideas: readonly Idea[] = [
  { title: 'SAMPLES.IN_THE_SHOPS', at: [284, -220], color: '#6e40e2', ideas: [
    { title: 'SAMPLES.WINDOW_FULL_OF_REAL_LEAVES', at: [284, -98], owner: 'me' },
    { title: 'SAMPLES.A_STAMP_FOR_EVERY_ORIGIN', at: [284, 0], owner: 'amira' },
    { title: 'SAMPLES.UMBRELLAS_TO_BORROW', at: [284, 98] },
  ] },
  { title: 'SAMPLES.ONLINE', at: [284, 40], color: '#43bfff', ideas: [
    { title: 'SAMPLES.ONE_ROAST_IN_FORTY_SECONDS', at: [284, -40], owner: 'jonas' },
    { title: 'SAMPLES.RECIPES_BY_REGULARS', at: [284, 62] },
  ] },
  { title: 'SAMPLES.ON_THE_BAG', at: [284, 230], color: '#fb7125', ideas: [
    { title: 'SAMPLES.SLEEVE_IN_FOUR_AUTUMN_COLOURS', at: [284, -20], owner: 'amira' },
    { title: 'SAMPLES.TIN_FOR_500_G', at: [284, 82], owner: 'tomasz' },
  ] },
  { title: 'SAMPLES.WITH_NEIGHBOURS', at: [-284, -150], color: '#ed008a', ideas: [
    { title: 'SAMPLES.PLUM_CAKE_FROM_NEXT_DOOR', at: [-284, -40], owner: 'me' },
    { title: 'SAMPLES.READ_AND_SIP_IN_THE_BOOKSHOP', at: [-284, 62] },
  ] },
  { title: 'SAMPLES.EVENINGS', at: [-284, 120], color: '#a7d43d', ideas: [
    { title: 'SAMPLES.TASTING_BY_CANDLELIGHT', at: [-284, -40], owner: 'jonas' },
    { title: 'SAMPLES.OPEN_DAY_IN_THE_ROASTERY', at: [-284, 62], owner: 'tomasz' },
  ] },
]
// biome-ignore format: a record a row
const loose: readonly TextKey[] = [
  'SAMPLES.LOYALTY_CARD',
  'SAMPLES.SOUND_FOR_THE_TEASER',
  'SAMPLES.STICKER_SHEET_FOR_THE_SHOPS',
  'SAMPLES.COASTERS_FROM_LEFTOVER_KRAFT',
]

const coffee: TextKey = 'SAMPLES.COFFEE'
// biome-ignore format: a record a row
const flavours: readonly Idea[] = [
  { title: 'SAMPLES.FRUIT', at: [300, -150], color: '#ed008a', ideas: [
    { title: 'SAMPLES.BLACKCURRANT', at: [290, -50] },
    { title: 'SAMPLES.LIME', at: [290, 50] },
  ] },
  { title: 'SAMPLES.FLOWERS', at: [300, 110], color: '#6e40e2', ideas: [
    { title: 'SAMPLES.JASMINE', at: [290, 0] },
  ] },
  { title: 'SAMPLES.NUTS', at: [-300, -90], color: '#fb7125', ideas: [
    { title: 'SAMPLES.HAZELNUT', at: [-290, -50] },
    { title: 'SAMPLES.ALMOND', at: [-290, 50] },
  ] },
  { title: 'SAMPLES.SUGAR', at: [-300, 130], color: '#ffb900', ideas: [
    { title: 'SAMPLES.CARAMEL', at: [-290, 0] },
  ] },
]

/** Drawn years ago, as a map of the former kind. New ones are no longer offered. */
function addFormerMap(sample: SampleWorkspaces): void {
  const { act, translate, workspaces } = sample
  const list = new SampleList(sample, {
    name: translate('SAMPLES.FLAVOURS'),
    description: translate('SAMPLES.WORDS_FOR_WHAT_WE_TASTE'),
    itemName: translate('SAMPLES.FLAVOUR'),
    itemNamePlural: translate('SAMPLES.FLAVOURS'),
    resourceType: 'database',
    workspaceId: workspaces.client,
    iconClassNames: 'ti ti-coffee',
    iconColor: '#ed008a',
  })
  const entries: NewEntry[] = []
  const nodeIdToEntryUuidMap: Record<string, string> = {}
  const draw = ({ title, at, color: ownColor, ideas: below = [] }: Idea, inherited?: string): FormerNode => {
    const id = createUUID()
    const uuid = createUUID()
    const branchColor = ownColor ?? inherited
    nodeIdToEntryUuidMap[id] = uuid
    entries.push({ uuid, ...list.values({ title: { text: translate(title) } }) })
    return {
      id,
      foldChildren: false,
      offset: { x: at?.[0] ?? 0, y: at?.[1] ?? 0 },
      ...(branchColor && { branchColor }),
      children: below.map(idea => draw(idea, branchColor)),
    }
  }
  const root = draw({ title: coffee, ideas: flavours })
  const mindmapDocument = { id: createUUID(), mindmap: { root }, dimensions: { x: 4000, y: 2000 }, autosave: false }
  list.fill(entries)
  list.add('map', 'SAMPLES.MAP', 'Hierarchy', { mindmapData: { mindmapDocument, nodeIdToEntryUuidMap } })
  const view = { name: translate('SAMPLES.FLAVOUR_MAP'), type: viewTypes.MINDMAP, isPublic: true }
  const settings = { selectedHierarchyListElementId: list.field('map').id }
  act('CREATE_LIST_VIEW', { listId: list.listId, uuid: createUUID() }, { ...view, settings })
}

/** What comes to mind for the next season, as a map that grows. */
export default defineSample(sample => {
  const { act, people, translate, workspaces } = sample
  const list = new SampleList(sample, {
    name: translate('SAMPLES.AUTUMN_CAMPAIGN'),
    description: translate('SAMPLES.EVERYTHING_THAT_COMES_TO_MIND'),
    itemName: translate('SAMPLES.IDEA'),
    itemNamePlural: translate('SAMPLES.IDEAS'),
    resourceType: 'taskList',
    workspaceId: workspaces.client,
    iconClassNames: 'ti ti-leaf',
    iconColor: '#fb7125',
  })
  const nodePositions: Record<string, NodeOffset> = {}
  const branchColors: Record<string, string> = {}
  const leaves: NewEntry[] = []
  const branches: (NewEntry & { uuid: string })[] = []

  const write = (title: TextKey, isOnMap: boolean, owner?: Colleague) => ({
    uuid: createUUID(),
    ...list.values({
      title: { text: translate(title) },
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

  const map = { name: translate('VIEW_MODI.MINDMAP'), type: viewTypes.MINDMAP_V2, isPublic: true }
  const settings = { nodePositions, branchColors, maxNumberOfElementsInBadge: 3 }
  act('CREATE_LIST_VIEW', { listId: list.listId, uuid: createUUID() }, { ...map, settings })
  addFormerMap(sample)
  return []
})
