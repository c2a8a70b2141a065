import { component, ObservableValue, peek } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { FormPages } from './form-page'
import { type FormRun, FormRunContext, type FormRunOptions, makeFormRun, NumberingContext } from './form-run'

interface FormFillingProps {
  options: FormRunOptions
  onSent: (entry: ListEntry) => void
  /** For whoever leads back through the pages. */
  onOpened?: (run: FormRun) => void
}

/** One filling in, from the first page on. */
export const FormFilling = component<FormFillingProps>('tavrikFormFilling', ({ options$, onSent, onOpened }, scope) => {
  const run = makeFormRun(scope, peek(options$))
  scope.offer(FormRunContext, run)
  scope.offer(NumberingContext, ObservableValue(run.prefixes))
  onOpened(run)
  return () => <FormPages run={run} onSent={onSent} />
})
