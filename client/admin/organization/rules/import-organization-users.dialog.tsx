import { type Observable, ObservableValue, peek, TavrikCSVService, text } from '#client/core'
import { getTranslatedErrorMessage } from '#client/shell'
import {
  Button,
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  FileInput,
  ListRow,
  ListSection,
  Notice,
  SwitchRow,
  selectDialog,
} from '#client/ui'
import type { ImportedUsers, Organization } from '#contract/organizations'
import { maxImportedPeople } from '#contract/people'
import { TavrikError } from '#shared/errors/errors'
import { Rows } from '../more'
import { findProblem, guessColumns, readColumns, readUsers, type UserColumn } from './read-users'

/** Many accounts at once, out of a table. */
export const ImportOrganizationUsersDialog = defineDialog<{ organization$: Observable<Organization> }>(
  'ImportOrganizationUsersDialog',
  { isForm: false, size: 'large' },
  ({ organization$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const organizations = scope.service('TavrikOrganizationService')
    const file$ = ObservableValue<File | null>(null)
    const rows$ = ObservableValue<readonly string[][] | null>(null)
    const unreadable$ = ObservableValue(false)
    const hasHeader$ = ObservableValue(true)
    const chosen$ = ObservableValue<{ email?: UserColumn; name?: UserColumn }>({})
    const results$ = ObservableValue<ImportedUsers | null>(null)
    const isBusy$ = ObservableValue(false)

    const columns$ = scope.ComputedObservableValue(() =>
      readColumns(rows$.getValue() ?? [], hasHeader$.getValue(), number => text('ADMINISTRATION.COLUMN', { number })),
    )
    scope.own(columns$.onChange(columns => chosen$.setValue(guessColumns(columns))))
    const users$ = scope.ComputedObservableValue(() => {
      const { email, name } = chosen$.getValue()
      return email && name ? readUsers(rows$.getValue() ?? [], hasHeader$.getValue(), email, name) : []
    })
    scope.own(users$.onChange(() => results$.setValue(null)))

    async function take([file]: File[]): Promise<void> {
      if (!file || peek(isBusy$)) return
      isBusy$.setValue(true)
      const parsed = await TavrikCSVService.parse(file).catch(() => null)
      isBusy$.setValue(false)
      file$.setValue(file)
      unreadable$.setValue(!parsed || parsed.errors.length > 0)
      rows$.setValue(parsed?.data ?? [])
    }
    const choose = (key: 'email' | 'name', column: UserColumn) => {
      const other = key === 'email' ? 'name' : 'email'
      const { [other]: held } = peek(chosen$)
      chosen$.setValue({ [key]: column, ...(held && held.index !== column.index && { [other]: held }) })
    }
    async function send(): Promise<void> {
      isBusy$.setValue(true)
      try {
        const organizationId = peek(organization$).id
        results$.setValue(await organizations.importOrganizationUsers({ organizationId, users: [...peek(users$)] }))
      } catch (error) {
        const message = getTranslatedErrorMessage(TavrikError.from(error).toRecord())
        scope.service('ToastService').error(text('ADMINISTRATION.NOT_IMPORTED'), { message })
      } finally {
        isBusy$.setValue(false)
      }
    }
    function findTrouble(): string | undefined {
      const rows = rows$.getValue()
      if (!rows) return undefined
      if (unreadable$.getValue()) return text('ADMINISTRATION.UNREADABLE')
      if (!rows.length) return text('ADMINISTRATION.FILE_EMPTY')
      const users = users$.getValue()
      if (users.length > maxImportedPeople)
        return text('ADMINISTRATION.TOO_MANY_PEOPLE', { most: maxImportedPeople, count: users.length })
      const problem = findProblem(users)
      return problem && text(problem)
    }
    const drawColumn = (key: 'email' | 'name', title: string) => (
      <DialogToggle
        opens={() =>
          selectDialog(
            dialogs,
            { options: peek(columns$), key: 'index', displayKey: 'name', title, initialOption: peek(chosen$)[key] },
            { mode: 'dropdown' },
          )
        }
        onResult={column => choose(key, column)}
      >
        <ListRow
          tag="button"
          title={title}
          right={chosen$.getValue()[key]?.name ?? text('ADMINISTRATION.CHOOSE')}
          opens="dropdown"
        />
      </DialogToggle>
    )
    const drawResult = (header: string, people: readonly { email: string }[]) =>
      people.length > 0 && (
        <ListSection header={header}>
          <Rows step={10} rows={people.map(({ email }) => <ListRow key={email} title={email} />)} />
        </ListSection>
      )

    return () => {
      const file = file$.getValue()
      const users = users$.getValue()
      const trouble = findTrouble()
      const results = results$.getValue()
      const count = users.length
      return (
        <>
          <DialogHeader title={text('IMPORT_USERS')} />
          <DialogContent>
            <ListSection footer={text('ADMINISTRATION.IMPORT_HINT')}>
              <ListRow
                icon="file-type-csv"
                title={file?.name ?? text('ADMINISTRATION.NO_FILE')}
                subTitle={file && scope.service('TavrikFileService').getFileBlobInfoString(file)}
                actions={
                  <FileInput accept=".csv,.txt,text/csv" onChange={take} isBusy={isBusy$.getValue()}>
                    {text('ADMINISTRATION.CHOOSE')}
                  </FileInput>
                }
              />
              {rows$.getValue() && <SwitchRow title={text('ADMINISTRATION.HAS_HEADER')} value$={hasHeader$} />}
              {columns$.getValue().length > 0 && drawColumn('email', text('ADD_MEMBER_DIALOG.EMAIL'))}
              {columns$.getValue().length > 0 && drawColumn('name', text('ADD_MEMBER_DIALOG.NAME'))}
            </ListSection>
            {trouble && <Notice kind="error">{trouble}</Notice>}
            {results ? (
              <>
                {drawResult(
                  text('ORGANIZATION_USER_IMPORT_IMPORTED_USERS', { count: results.created.length }),
                  results.created,
                )}
                {drawResult(
                  text('ORGANIZATION_USER_IMPORT_EXISTING_ORGANIZATION_USERS', {
                    count: results.alreadyInOrganization.length,
                  }),
                  results.alreadyInOrganization,
                )}
                {drawResult(
                  text('ORGANIZATION_USER_IMPORT_EXISTING_EXTRENAL_USERS', { count: results.existingOutside.length }),
                  results.existingOutside,
                )}
              </>
            ) : (
              count > 0 && (
                <>
                  <ListSection header={text('ORGANIZATION_USER_IMPORT_PARSED_USERS', { count })}>
                    <Rows
                      step={10}
                      rows={users.map(({ name, email }, index) => (
                        <ListRow key={index} title={name} subTitle={email} />
                      ))}
                    />
                  </ListSection>
                  <Button
                    kind="primary"
                    class="tavrik-administration__send"
                    isBusy={isBusy$.getValue()}
                    disabled={Boolean(trouble)}
                    onPress={send}
                  >
                    {text('IMPORT_USERS')}
                  </Button>
                </>
              )
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ImportOrganizationUsersDialog: typeof ImportOrganizationUsersDialog
  }
}
