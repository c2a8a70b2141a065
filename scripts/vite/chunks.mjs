import { escapeRegExp } from 'es-toolkit'
import { languageOf } from '../../client/shell/language/vite-plugin.mjs'
import { sharedChunks } from '../../sdk/vite-plugin.mjs'

/**
 * Signing in, what every screen needs, home, a list and the areas are a file each, with all that they import and those
 * before them lack; so is what most views of lists share, a board, a calendar, most widgets, and the small parts beside
 * the screen. Each would be dozens of files else. All others are not put together by size: they could then need each
 * other, and keeping their order would cost a twentieth more.
 * A folder stands for all scripts in it.
 * @type {{ name: string; sources: string[]; priority?: number }[]}
 */
const groups = [
  {
    name: 'start',
    sources: [
      'client/shell/start.tsx',
      'client/account/login-page.tsx',
      'client/account/tavrik.auth.login.lazy.ts',
      'client/shell/themes/background.tsx',
      '\0vite/preload-helper.js',
    ],
    priority: 3,
  },
  // With what a form needs too: among the files of home or of a list it would bring all of them to guests.
  {
    name: 'places',
    sources: [
      'client/shell/loading/form-files.ts',
      'client/core/html.tsx',
      'client/core/utils/caret.ts',
      'SharedUtils/text/join-texts.ts',
      'node_modules/es-toolkit/dist/math/sumBy.mjs',
    ],
    priority: 3,
  },
  { name: 'frame', sources: ['client/shell/loading/home-files.ts'], priority: 2 },
  { name: 'store', sources: ['sdk/host/serve.ts'], priority: 3 },
  { name: 'store-areas', sources: ['sdk/host/areas.ts'], priority: 2 },
  // Before the handlers, which share much with them: nobody changes anything before there is something to see.
  {
    name: 'store-queries',
    sources: [
      'sdk/queries/entry-groups.ts',
      'sdk/queries/global-entries.ts',
      'sdk/queries/held-lists.ts',
      'sdk/queries/list-views.ts',
      'sdk/queries/lucene.ts',
      'sdk/queries/statistics.ts',
    ],
    priority: 1,
  },
  { name: 'store-handlers', sources: ['sdk/actions/find-handlers.ts'], priority: 1 },
  {
    name: 'home',
    sources: ['client/home/classic/home-screen.tsx', 'client/navigation/sidebar/sidebar.tsx'],
    priority: 1,
  },
  // Before the areas, which share much with them: guests need no area for a form.
  {
    name: 'answers',
    sources: ['SharedUtils/forms/choices.ts', 'SharedUtils/forms/texts.ts', 'client/core/formats/markup.ts'],
  },
  {
    name: 'form',
    sources: [
      'client/forms/run/public-form.tsx',
      'client/forms/controls/email/email-control.tsx',
      'client/forms/controls/text/text-control.tsx',
    ],
  },
  { name: 'contract', sources: ['SharedUtils/contract/all.ts'] },
  { name: 'areas', sources: ['client/shell/loading/area-files.ts', 'node_modules/es-toolkit/'] },
  {
    name: 'views',
    sources: [
      'client/viewModi/framework/index.ts',
      'client/lists/bar/fitting-tabs.ts',
      'client/lists/new-entries.ts',
      'client/lists/open-list/follow-entry-counts.ts',
      'client/lists/selection/list-selection.ts',
      'client/ui/controls/task-checkbox.tsx',
      'client/ui/inline/inline-edit.tsx',
      'client/ui/keys/moves-among.ts',
      'client/ui/load/people-by-id.ts',
      'client/ui/scroll/drag-scrollable.ts',
      'client/ui/virtual/',
      'SharedUtils/elements/add-categories.ts',
      'SharedUtils/exchange/people.ts',
      'SharedUtils/exchange/read-column.ts',
      'SharedUtils/formats/aggregations.ts',
      'SharedUtils/queries/pages.ts',
      'SharedUtils/queries/table-aggregations.ts',
      'SharedUtils/sorting/entry-changes.ts',
    ],
  },
  // Behind what it shares with others: a dashboard needs no screen of a list.
  { name: 'list', sources: ['client/lists/list-page.tsx'] },
  { name: 'board', sources: ['client/viewModi/kanban/kanban-view.tsx'] },
  // What widgets show of a calendar.
  {
    name: 'days',
    sources: [
      'client/viewModi/calendar/calendar-body.tsx',
      'client/viewModi/calendar/engine/calendar-data-logic.ts',
      'client/viewModi/calendar/grids/grid-context.ts',
      'client/viewModi/calendar/grids/time-grid.tsx',
    ],
  },
  { name: 'calendar', sources: ['client/viewModi/calendar/calendar-view.tsx'] },
  // What widgets share with personal views.
  {
    name: 'personal',
    sources: [
      'client/personal-views/entries/entry-rows.tsx',
      'client/personal-views/entries/grouped-entries.ts',
      'client/personal-views/entries/source-line.ts',
      'client/personal-views/frame/open-view.ts',
    ],
  },
  { name: 'chart', sources: ['client/widgets/chart/drawing.ts'] },
  {
    name: 'widgets',
    sources: [
      'client/widgets/calendars/day.tsx',
      'client/widgets/chart/chart-widget.tsx',
      'client/widgets/figures/progress-ring.tsx',
      'client/widgets/hosts/dashboard-home.tsx',
      'client/widgets/hosts/dashboard-widgets.tsx',
      'client/widgets/projects/projects.tsx',
      'client/widgets/reading/',
      'client/widgets/tasks/task-list.tsx',
      'client/widgets/tavrik.userWidgets.lazy.ts',
    ],
  },
  {
    name: 'beside',
    sources: [
      'client/collaboration/chats/chats-button.tsx',
      'client/collaboration/inbox/navigation-buttons.tsx',
      'client/navigation/personal-views/personal-views.tsx',
      'client/settings/synchronization/sync-indicator.tsx',
    ],
  },
]

const patternOf = (/** @type {string} */ source) =>
  escapeRegExp(source) + (source.endsWith('/') ? '.*\\.(m?js|tsx?)$' : '$')

/** The bundler names shared files by everybody who shares them. */
const shortName = (name = 'file') => `assets/${name.split('~')[0]}-[hash]`

/** How the sources of the page become files. @type {import('vite').Rolldown.OutputOptions} */
export const chunks = {
  codeSplitting: {
    groups: [
      ...sharedChunks(),
      ...groups.map(({ sources, ...group }) => ({ ...group, test: new RegExp(sources.map(patternOf).join('|')) })),
    ],
  },
  // Pages know by the name which files the device may lack: see client/core/loading/import-files.ts.
  chunkFileNames: ({ name, moduleIds }) => `${shortName(languageOf({ moduleIds }) ? `wordings-${name}` : name)}.js`,
  assetFileNames: ({ names }) => `${shortName(names[0]?.replace(/\.\w+$/, ''))}[extname]`,
}

/**
 * A source that was renamed would leave its file without a word, and the page would fetch more for it.
 * @returns {import('vite').Plugin}
 */
export const checkGroups = () => ({
  name: 'check-groups',
  applyToEnvironment: ({ name }) => name === 'client',
  generateBundle() {
    const ids = [...this.getModuleIds()]
    for (const { name, sources } of groups)
      for (const source of sources)
        if (!ids.some(id => new RegExp(patternOf(source)).test(id)))
          this.error(`${source} is gone, which scripts/vite/chunks.mjs puts into the file ${name}`)
  },
})
