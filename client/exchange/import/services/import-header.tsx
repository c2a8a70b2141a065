import { component, text } from '#client/core'
import { Button, DialogHeader, dialogAround } from '#client/ui'

interface ImportHeaderProps {
  /** The name of the importer. */
  title: string
  /** So many lists are chosen. */
  count: number
  /** With which the dialog is submitted. */
  reason: string
}

export const ImportHeader = component<ImportHeaderProps>(
  'tavrikImportHeader',
  ({ title$, count$, reason$ }, scope) =>
    () => {
      const count = count$.getValue()
      return (
        <DialogHeader
          title={title$.getValue()}
          cancel={text('BUTTONS.CANCEL')}
          submit={
            <Button
              kind="primary"
              disabled={count === 0}
              onPress={() => dialogAround(scope)?.submit(reason$.getValue())}
            >
              {count ? text('IMPORT.IMPORT_LISTS', { count }) : text('IMPORT.IMPORT')}
            </Button>
          }
        />
      )
    },
)
