import { classes, Icon, type IconName } from '#client/ui'

export interface PreviewColumn {
  id: string
  name: string
  icon: IconName
  kind: 'title' | 'text' | 'number' | 'date'
}

const kinds: Readonly<Record<string, PreviewColumn['kind']>> = { Number: 'number', Date: 'date' }
/** By the name of the field's type. */
export const kindOf = (type: string): PreviewColumn['kind'] => kinds[type] ?? 'text'

/** "12/31/2027". With a time, or an end, a date needs more room. */
const lengthOfDay = 10

/** The first rows as they will stand in the list. */
export const PreviewTable = ({
  columns,
  rows,
}: {
  columns: readonly PreviewColumn[]
  rows: readonly (readonly string[])[]
}) => {
  const cell = ({ kind }: PreviewColumn, place: number) =>
    classes(
      'ui-table__cell',
      `tavrik-import__${kind}`,
      kind === 'number' && 'ui-table__cell--number',
      kind === 'date' && rows.some(row => (row[place]?.length ?? 0) > lengthOfDay) && 'tavrik-import__date--long',
    )
  return (
    <table class="ui-table tavrik-import__table ui-scroll">
      <thead>
        <tr class="ui-table__row ui-table__row--header">
          {columns.map((column, place) => (
            <th key={column.id} class={cell(column, place)}>
              <Icon name={column.icon} />
              <span class="ui-truncate" dir="auto">
                {column.name}
              </span>
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((values, row) => (
          <tr key={row} class="ui-table__row">
            {columns.map((column, place) => (
              <td key={column.id} class={cell(column, place)}>
                <span class="ui-truncate" dir="auto">
                  {values[place]}
                </span>
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
