/** What the pages of the console are made of. */
import type { ComponentChildren } from 'preact'
import { carryOut, ObservableValue, type Scope, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, type DialogService, DialogToggle, Icon, type SelectInput, Spinner, selectDialog } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'

/** A question to the server that reads as a sentence, up to the button that asks it. */
export const QueryLine = ({ onLoad, children }: { onLoad: () => void; children: ComponentChildren }) => (
  <form
    class="tavrik-staff__query"
    onSubmit={event => {
      event.preventDefault()
      onLoad()
    }}
  >
    {children}
  </form>
)

interface SearchFormProps {
  onSearch: () => Promise<unknown>
  isBusy?: boolean
  button?: string
  /** The field for what is looked for. */
  children: ComponentChildren
}
export const SearchForm = ({ onSearch, isBusy, button = 'Search', children }: SearchFormProps) => (
  <form
    class="tavrik-staff__search"
    onSubmit={event => {
      event.preventDefault()
      carryOut(onSearch())
    }}
  >
    {children}
    <Button type="submit" kind="primary" isBusy={isBusy}>
      {button}
    </Button>
  </form>
)

interface ChoiceButtonProps<T> {
  dialogs: DialogService
  given: SelectInput<T> | (SelectInput<T> & { nullable: true })
  shown: string
  isQuiet?: boolean
  onChoose: (option: T | null) => void
}
/** One of several, chosen below the button that shows it. */
export const ChoiceButton = <T,>({ dialogs, given, shown, isQuiet, onChoose }: ChoiceButtonProps<T>) => (
  <DialogToggle
    opens={() => selectDialog<T>(dialogs, given as SelectInput<T> & { nullable: true }, { mode: 'dropdown' })}
    onResult={onChoose}
  >
    <Button kind={isQuiet ? 'quiet' : undefined}>
      {shown}
      <Icon name="chevron-down" />
    </Button>
  </DialogToggle>
)

export const Waiting = () => (
  <div class="tavrik-staff__waiting" role="status" aria-busy="true" aria-label={text('UI.LOADED.LOADING')}>
    <Spinner />
  </div>
)

/** Short notices of what was done or failed. */
export function makeNotices(scope: Scope) {
  const toasts = scope.service('ToastService')
  return {
    /** Goes by itself. */
    brief: (title: string, type: 'success' | 'error' | '' = '') => toasts.create({ type, title, timeout: 2000 }),
    /** Stays until it is read. */
    failure: (title: string | undefined, error: unknown) =>
      toasts.create({
        type: 'error',
        title,
        message: describeError(TavrikError.from(error)),
        showOkayButton: true,
      }),
  }
}

/** A question to the server whose latest answer counts, however long the earlier ones take. */
export function makeAsking(scope: Scope) {
  const isLoading$ = ObservableValue(false)
  let latest = 0
  return {
    isLoading$,
    async ask<T>(question: () => Promise<T>, take: (answer: T) => void): Promise<void> {
      const own = ++latest
      isLoading$.setValue(true)
      try {
        const answer = await question()
        if (own === latest && !scope.isEnded) take(answer)
      } finally {
        if (own === latest) isLoading$.setValue(false)
      }
    },
  }
}

/** Day, month and year, as the console writes them everywhere. */
export const writeDay = (date: Date, timeZone?: string): string => {
  const parts = new Intl.DateTimeFormat('en-GB', { day: '2-digit', month: '2-digit', year: 'numeric', timeZone })
  return parts.format(date).replaceAll('/', '.')
}
/** YYYY-MM-DD of the device's own day. */
export const localDay = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(part => String(part).padStart(2, '0')).join('-')
/** The beginning of the day so many days ago, by the device's clock. */
export const startOfDaysAgo = (days: number, now = new Date()): Date =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - days)
/** Fractions are cut off. */
export const wholeNumber = (given: unknown): number => Math.trunc(Number.parseFloat(String(given)))
