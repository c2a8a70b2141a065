import type { ComponentChildren } from 'preact'
import { component, ObservableValue, peek, type Scope, TavrikCSVService } from '#client/core'
import { Button, NumberInput } from '#client/ui'
import type { AnswerOf } from '#contract/define'
import type { LeavingReason } from '#contract/staff'
import { localDay, makeNotices, QueryLine, startOfDaysAgo, wholeNumber } from '../parts'

type Cell = string | number
interface TableProps {
  columns: readonly string[]
  rows: readonly (readonly Cell[])[]
}
const isNumber = (cell: Cell | undefined) => typeof cell === 'number'

const Figures = ({ columns, rows }: TableProps) => (
  <div class="tavrik-staff__figures ui-scroll">
    <table>
      <thead>
        <tr>
          {columns.map((column, index) => (
            <th key={column} scope="col" data-number={(index > 0 && isNumber(rows[0]?.[index])) || undefined}>
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <tr key={index}>
            {row.map((cell, column) => (
              <td key={column} data-number={(column > 0 && isNumber(cell)) || undefined} dir="auto">
                {isNumber(cell) ? cell.toLocaleString('en') : cell}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)

/** One figure of the platform: its button asks, and the last answer stays when the next one fails. */
function makeSection<T>(scope: Scope, failure: string, initial: T) {
  const { failure: show } = makeNotices(scope)
  const loading$ = ObservableValue(false)
  const result$ = ObservableValue(initial)
  return {
    loading$,
    result$,
    async run(question: () => Promise<T>): Promise<void> {
      loading$.setValue(true)
      try {
        result$.setValue(await question())
      } catch (error) {
        console.error(failure, error)
        show(failure, error)
      } finally {
        loading$.setValue(false)
      }
    },
  }
}

interface SectionProps {
  title: string
  isBusy: boolean
  onLoad?: () => void
  children: ComponentChildren
}
const Section = ({ title, isBusy, onLoad, children }: SectionProps) => (
  <section class="tavrik-staff__figure">
    <header>
      <h2 class="ui-subheading">{title}</h2>
      {onLoad && (
        <Button size="s" isBusy={isBusy} onPress={onLoad}>
          Load
        </Button>
      )}
    </header>
    {children}
  </section>
)

type ListRequest =
  | 'GET admin/leaving-reasons'
  | 'GET admin/emails-grouped-by-domain'
  | 'GET admin/lists-grouped-by-member-count'
  | 'GET admin/workspaces-grouped-by-member-count'
  | 'GET admin/count-workspaces-grouped-by-list-count'
  | 'GET admin/count-workspace-accesses-grouped-by-owner'
  | 'GET admin/lists-sorted-by-file-data'
  | 'GET admin/lists-sorted-by-entry-count'
  | 'GET admin/workspaces-sorted-by-entry-count'
interface Row extends Partial<LeavingReason> {
  domain?: string
  value?: number
  id?: number
  name?: string
  amount?: number
}
interface ListFigure {
  title: string
  request: ListRequest
  failure: string
  columns: readonly string[]
  toCells: (row: Row) => readonly Cell[]
  isThereFromStart?: true
}
const grouped = ({ value = 0, count = 0 }: Row) => [value, count]
const megabytes = (bytes: number) => Math.round(bytes / 10_000) / 100
const figures: readonly ListFigure[] = [
  {
    title: 'Why people left',
    request: 'GET admin/leaving-reasons',
    failure: 'Loading the reasons for leaving did not work.',
    columns: ['Reason', 'People', 'Last'],
    toCells: ({ reason = '', count = 0, lastMonth = '' }) => [reason, count, lastMonth],
    isThereFromStart: true,
  },
  {
    title: 'Emails by domain',
    request: 'GET admin/emails-grouped-by-domain',
    failure: 'Loading the emails grouped by domain did not work.',
    columns: ['Domain', 'Emails'],
    toCells: ({ domain = '', count = 0 }) => [domain, count],
    isThereFromStart: true,
  },
  {
    title: 'Collections by number of members',
    request: 'GET admin/lists-grouped-by-member-count',
    failure: 'Loading the collections grouped by the number of members did not work.',
    columns: ['Members', 'Collections'],
    toCells: grouped,
    isThereFromStart: true,
  },
  {
    title: 'Teams by number of members',
    request: 'GET admin/workspaces-grouped-by-member-count',
    failure: 'Loading the teams grouped by the number of members did not work.',
    columns: ['Members', 'Teams'],
    toCells: grouped,
    isThereFromStart: true,
  },
  {
    title: 'Teams by number of collections',
    request: 'GET admin/count-workspaces-grouped-by-list-count',
    failure: 'Loading the teams grouped by the number of collections did not work.',
    columns: ['Collections', 'Teams'],
    toCells: grouped,
    isThereFromStart: true,
  },
  {
    title: 'Owners by number of team accesses',
    request: 'GET admin/count-workspace-accesses-grouped-by-owner',
    failure: 'Loading the team accesses grouped by owner did not work.',
    columns: ['Accesses', 'Owners'],
    toCells: grouped,
    isThereFromStart: true,
  },
  {
    title: 'Collections with most file data',
    request: 'GET admin/lists-sorted-by-file-data',
    failure: 'Loading the collections sorted by file data did not work.',
    columns: ['Collection', 'Id', 'MB'],
    toCells: ({ name = '', id = 0, amount = 0 }) => [name, String(id), megabytes(amount)],
    isThereFromStart: true,
  },
  {
    title: 'Collections with most items',
    request: 'GET admin/lists-sorted-by-entry-count',
    failure: 'Loading the collections sorted by item counts did not work.',
    columns: ['Collection', 'Id', 'Items'],
    toCells: ({ name = '', id = 0, amount = 0 }) => [name, String(id), amount],
  },
  {
    title: 'Teams with most items',
    request: 'GET admin/workspaces-sorted-by-entry-count',
    failure: 'Loading the teams sorted by item counts did not work.',
    columns: ['Team', 'Id', 'Items'],
    toCells: ({ name = '', id = 0, amount = 0 }) => [name, String(id), amount],
  },
]

interface Activity {
  days: number
  active: number
  inactive: number
  deprecated: number
}
interface Lost {
  days: number
  minActivities: number
  lostUsers: AnswerOf<'GET admin/lost-users'>['lostUsers']
  params: { date: string; minActivities: number }
}

/** Figures about the whole platform. Each check that is made stays in sight, so that they can be compared. */
export const StatisticsPage = component('adminStatistics', (_, scope) => {
  const http = scope.service('HttpService')
  const files = scope.service('TavrikFileService')
  const activityDays$ = ObservableValue<number | null>(14)
  const lostDays$ = ObservableValue<number | null>(14)
  const minActivities$ = ObservableValue<number | null>(300)
  const userActivity = makeSection<Activity[]>(scope, 'Counting inactive users did not work as expected.', [])
  const lostUsers = makeSection<Lost[]>(scope, 'Getting lost users did not work as expected.', [])
  const counts = makeSection<AnswerOf<'GET admin/general-count-data'> | null>(
    scope,
    'Loading the general count data did not work.',
    null,
  )
  const dateOf = (days: number) => startOfDaysAgo(days).toISOString()

  const checkActivity = () => {
    const days = wholeNumber(peek(activityDays$) ?? 0) || 0
    void userActivity.run(async () => {
      const answer = await http.ask('GET admin/user-activity-info-from-date', { date: dateOf(days) })
      return [...peek(userActivity.result$), { days, ...answer }]
    })
  }
  const checkLost = () => {
    const days = wholeNumber(peek(lostDays$) ?? 0) || 0
    const minActivities = wholeNumber(peek(minActivities$) ?? 0) || 0
    const params = { date: dateOf(days), minActivities }
    void lostUsers.run(async () => {
      const answer = await http.ask('GET admin/lost-users', params)
      return [...peek(lostUsers.result$), { days, minActivities, lostUsers: answer.lostUsers, params }]
    })
  }
  async function exportLost({ params }: Lost): Promise<void> {
    const csv = await http.ask('GET admin/lost-users/csv', params)
    const days = `${localDay(new Date(params.date))}_and_${localDay(new Date())}`
    await files.downloadBlob({
      blob: TavrikCSVService.makeCSVBlob(csv),
      filename: `users_with_at_least_${params.minActivities}_activities_that_were_not_active_between_${days}.csv`,
    })
  }
  const sections = figures.map(figure => {
    const section = makeSection<readonly Row[] | null>(scope, figure.failure, null)
    const load = () => void section.run(() => http.ask(figure.request) as Promise<readonly Row[]>)
    if (figure.isThereFromStart) load()
    return { ...figure, ...section, load }
  })

  return () => {
    const general = counts.result$.getValue()
    return (
      <div class="tavrik-staff__statistics ui-scroll">
        <Section title="User activity" isBusy={userActivity.loading$.getValue()}>
          <QueryLine onLoad={checkActivity}>
            Active in the last
            <span class="tavrik-staff__number">
              <NumberInput value$={activityDays$} label="Days of activity" />
            </span>
            days
            <Button type="submit" isBusy={userActivity.loading$.getValue()}>
              Check
            </Button>
          </QueryLine>
          {userActivity.result$.getValue().length > 0 && (
            <Figures
              columns={['Days', 'Active', 'Inactive', 'Deleted']}
              rows={userActivity.result$
                .getValue()
                .map(({ days, active, inactive, deprecated }) => [days, active, inactive, deprecated])}
            />
          )}
        </Section>
        <Section title="Lost users" isBusy={lostUsers.loading$.getValue()}>
          <QueryLine onLoad={checkLost}>
            Not active in the last
            <span class="tavrik-staff__number">
              <NumberInput value$={lostDays$} label="Days without activity" />
            </span>
            days, with at least
            <span class="tavrik-staff__number">
              <NumberInput value$={minActivities$} label="Least number of activities" />
            </span>
            activities
            <Button type="submit" isBusy={lostUsers.loading$.getValue()}>
              Check
            </Button>
          </QueryLine>
          {lostUsers.result$.getValue().map((record, index) => (
            <div key={index} class="tavrik-staff__lost">
              <p>
                <span class="ui-number">{record.lostUsers.length}</span> lost in {record.days} days, with at least{' '}
                {record.minActivities} activities
                <span class="ui-push" />
                <Button size="s" icon="download" onPress={() => exportLost(record)}>
                  CSV
                </Button>
              </p>
              {record.lostUsers.length > 0 && (
                <Figures
                  columns={['Name', 'Email', 'Activities']}
                  rows={record.lostUsers
                    .slice(0, 100)
                    .map(({ fullname, email, activities }) => [fullname, email ?? '-', activities])}
                />
              )}
            </div>
          ))}
        </Section>
        <Section
          title="General counts"
          isBusy={counts.loading$.getValue()}
          onLoad={() => void counts.run(() => http.ask('GET admin/general-count-data'))}
        >
          {general && (
            <Figures
              columns={['', 'Count']}
              rows={[
                ['Users', general.users],
                ['Organizations', general.organizations],
                ['Teams', general.workspaces],
                ['Collections', general.lists],
                ['Items', general.entries],
                ['Comments', general.comments],
                ['Files', general.files],
                ['Automations', general.automations],
              ]}
            />
          )}
        </Section>
        {sections.map(({ title, columns, toCells, loading$, result$, load }) => {
          const rows = result$.getValue()
          return (
            <Section key={title} title={title} isBusy={loading$.getValue()} onLoad={load}>
              {rows && rows.length > 0 && <Figures columns={columns} rows={rows.map(toCells)} />}
              {rows?.length === 0 && <p class="ui-muted">There are none.</p>}
            </Section>
          )
        })}
      </div>
    )
  }
})
