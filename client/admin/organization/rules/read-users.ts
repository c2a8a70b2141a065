import { isEmailAddress } from '#shared/text/email-address'

export interface UserColumn {
  name: string
  index: number
}
export interface UserToImport {
  email: string
  name: string
}
export type ImportProblem =
  'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_INVALID_EMAILS' | 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_DUPLICATE_EMAILS'

export const readColumns = (
  rows: readonly (readonly string[])[],
  hasHeader: boolean,
  nameOf: (number: number) => string,
): UserColumn[] =>
  hasHeader
    ? (rows[0] ?? []).map((name, index) => ({ name, index }))
    : Array.from({ length: Math.max(0, ...rows.map(({ length }) => length)) }, (_, index) => ({
        name: nameOf(index + 1),
        index,
      }))

const says = (wanted: string, other: string) => (column: UserColumn) => {
  const name = column.name.toLowerCase()
  return name.includes(wanted) && !name.includes(other)
}
export const guessColumns = (columns: readonly UserColumn[]) => ({
  email: columns.find(says('email', 'name')),
  name: columns.find(says('name', 'email')),
})

export const readUsers = (
  rows: readonly (readonly string[])[],
  hasHeader: boolean,
  email: UserColumn,
  name: UserColumn,
): UserToImport[] =>
  rows.slice(hasHeader ? 1 : 0).map(cells => ({
    email: (cells[email.index] ?? '').trim(),
    name: (cells[name.index] ?? '').trim(),
  }))

export function findProblem(users: readonly UserToImport[]): ImportProblem | undefined {
  if (users.some(({ email }) => !isEmailAddress(email))) return 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_INVALID_EMAILS'
  const different = new Set(users.map(({ email }) => email.toLowerCase()))
  return different.size < users.length ? 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_DUPLICATE_EMAILS' : undefined
}
