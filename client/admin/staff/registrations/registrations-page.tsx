import './registrations.css'
import { component, ObservableValue, peek, TavrikCSVService } from '#client/core'
import {
  Button,
  DialogContent,
  defineDialog,
  Empty,
  InlineDialog,
  NothingFound,
  NumberInput,
  Refused,
  SearchField,
} from '#client/ui'
import type { RegisteredUser } from '#contract/staff'
import { leavesFor } from '../organizations/organizations-page'
import { QueryLine, Waiting, wholeNumber } from '../parts'
import type { RegistrationColumn } from './registrations-service'

const rowsAtOnce = 100

interface CellProps {
  user: RegisteredUser
  column: RegistrationColumn
}
const PlainCell = component<CellProps>('adminRegistrationsCellPlain', ({ user$, column$ }, scope) => {
  const { formatColumnValue } = scope.service('AdminRegistrationsService')
  return () => (
    <span class="admin-table-cell-plain" dir="auto">
      {formatColumnValue({ user: user$.getValue(), column: column$.getValue() }) || '-'}
    </span>
  )
})

const OrganizationsCell = component<Pick<CellProps, 'user'>>(
  'adminRegistrationsCellOrganizations',
  ({ user$ }, scope) => {
    const service = scope.service('AdminRegistrationsService')
    return () => {
      const user = user$.getValue()
      const ids = service.getOrganizationIdsForUser({ user })
      return ids.length
        ? ids.map(organizationId => (
            <div key={organizationId}>
              <a href={service.getHrefForOrganization(organizationId)} target="_blank" rel="noopener">
                {organizationId}
              </a>{' '}
              <i>({service.getOrganizationLabel({ user, organizationId })})</i>
            </div>
          ))
        : '-'
    }
  },
)

/** Who registered in the last days. */
export const AdminRegistrationsDialog = defineDialog(
  'AdminRegistrationsDialog',
  { isForm: false, title: 'Registrations' },
  (_, scope) => {
    const http = scope.service('HttpService')
    const files = scope.service('TavrikFileService')
    const events = scope.service('TavrikGlobalEventService')
    const { getColumns, formatColumnValue, pluralize } = scope.service('AdminRegistrationsService')
    const columns = getColumns()
    const loading$ = ObservableValue(false)
    const typedDays$ = ObservableValue<number | null>(1)
    const sinceDays$ = scope.ComputedObservableValue(() => Math.max(1, wholeNumber(typedDays$.getValue()) || 1))
    const limit$ = ObservableValue(rowsAtOnce)
    const query$ = ObservableValue('')
    const effectiveQuery$ = scope.DebouncedObservableValue(query$, 100)
    const expandedUserId$ = ObservableValue<number | null>(null)
    /** Null until they could be loaded. */
    const users$ = ObservableValue<readonly RegisteredUser[] | null>(null)

    async function loadRegistrations(): Promise<void> {
      if (peek(loading$)) return
      limit$.setValue(rowsAtOnce)
      loading$.setValue(true)
      try {
        users$.setValue((await http.ask('GET admin/registrations', { sinceDays: peek(sinceDays$) })).users)
      } catch {
        // Those who were there before stay, and the service has noted why.
      } finally {
        loading$.setValue(false)
      }
    }
    void loadRegistrations()

    const found$ = scope.ComputedObservableValue(() => {
      const wanted = effectiveQuery$.getValue().trim().toLowerCase()
      const users = users$.getValue() ?? []
      if (!wanted) return users
      return users.filter(user =>
        columns.some(column => formatColumnValue({ user, column }).toLowerCase().includes(wanted)),
      )
    })
    function toggleExpansionForUser({ id }: RegisteredUser): void {
      if (events.didCursorMoveDuringLastClick()) return
      expandedUserId$.setValue(peek(expandedUserId$) === id ? null : id)
    }
    async function exportToCSV(): Promise<void> {
      const found = peek(found$)
      if (!found.length) return
      try {
        const csv = await TavrikCSVService.stringify({
          fields: columns.map(({ name }) => name),
          data: found.map(user => columns.map(column => formatColumnValue({ user, column }))),
        })
        await files.downloadBlob({ blob: TavrikCSVService.makeCSVBlob(csv), filename: 'tavrik-registrations.csv' })
      } catch (error) {
        console.error('The registrations could not be exported', error)
      }
    }

    const drawRow = (user: RegisteredUser) => (
      <tr
        key={user.id}
        aria-expanded={user.id === expandedUserId$.getValue()}
        onClick={() => toggleExpansionForUser(user)}
      >
        {columns.map(column => (
          <td key={column.key}>
            {column.component ? <OrganizationsCell user={user} /> : <PlainCell user={user} column={column} />}
          </td>
        ))}
      </tr>
    )
    return () => {
      const found = found$.getValue()
      return (
        <DialogContent class="admin-registrations">
          <QueryLine onLoad={loadRegistrations}>
            Registered in the last
            <span class="tavrik-staff__number">
              <NumberInput value$={typedDays$} label="Days" />
            </span>
            days
            <Button type="submit" kind="primary" isBusy={loading$.getValue()}>
              Load
            </Button>
            <span class="ui-push" />
            <span class="admin-registrations__search">
              <SearchField value$={query$} />
            </span>
            <Button icon="download" disabled={!found.length} onPress={exportToCSV}>
              CSV
            </Button>
          </QueryLine>
          <p class="admin-registrations__summary ui-secondary" hidden={!users$.getValue()}>
            {pluralize(found.length, 'user')} registered in the last {pluralize(sinceDays$.getValue(), 'day')}
          </p>
          {found.length > 0 && (
            <div class="admin-registrations__table ui-scroll">
              <table>
                <thead>
                  <tr>
                    {columns.map(({ key, name }) => (
                      <th key={key} scope="col">
                        {name}
                      </th>
                    ))}
                  </tr>
                </thead>
                <tbody>{found.slice(0, limit$.getValue()).map(drawRow)}</tbody>
              </table>
              {found.length > limit$.getValue() && (
                <Button kind="quiet" isWide onPress={() => limit$.setValue(peek(limit$) + rowsAtOnce)}>
                  Show more
                </Button>
              )}
            </div>
          )}
          {users$.getValue()?.length === 0 && <Empty icon="user-plus" title="Nobody registered" />}
          {Boolean(users$.getValue()?.length) && !found.length && (
            <NothingFound search={query$.getValue()} onClear={() => query$.setValue('')} />
          )}
          {!users$.getValue() &&
            (loading$.getValue() ? <Waiting /> : <Refused name="FAILED" onTryAgain={loadRegistrations} />)}
        </DialogContent>
      )
    }
  },
)

export const RegistrationsPage = component('adminRegistrations', (_, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  const leaves = leavesFor(scope, 'admin.registrations', 'admin.summary')
  return () => <InlineDialog dialog={() => dialogs.createDialog(AdminRegistrationsDialog)} onToggle={leaves} />
})
