import type { ComponentChildren } from 'preact'
import { type Load, Loaded } from '../load'
import { ListSection } from '../rows'
import { DialogContent, DialogHeader } from './page-parts'

interface DialogRecordsProps<T> {
  title: string
  of: Load<readonly T[]>
  /** An `<Empty>` that says what belongs here. */
  empty: ComponentChildren
  /** A `<ListRow>` for each of them. */
  children(records: readonly T[]): ComponentChildren
}

/** All of a dialog that lists records and what can be done with each. */
export const DialogRecords = <T,>({ title, of, empty, children }: DialogRecordsProps<T>) => (
  <>
    <DialogHeader title={title} />
    <DialogContent>
      <Loaded of={of} empty={empty}>
        {records => <ListSection>{children(records)}</ListSection>}
      </Loaded>
    </DialogContent>
  </>
)
