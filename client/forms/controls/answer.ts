import { type Observable, type ObservableValue, peek, type Scope } from '#client/core'
import type { EntryValueTypes, NewEntry } from '#contract/entries'
import type { FormControl } from '#shared/forms/controls'
import { FormRunContext } from '../run/form-run'

type Values = { [Key in keyof EntryValueTypes]?: EntryValueTypes[Key] | undefined }

/** The value of the question's field among the answers: `read('text')`, `write({ text, textType })`. */
export function answerOf(control$: Observable<FormControl>, entry$: ObservableValue<NewEntry>) {
  const keyOf = (control: FormControl, key: string) => `${control.element?.uuid ?? ''}_${key}`
  return {
    read: <Key extends keyof EntryValueTypes>(key: Key): EntryValueTypes[Key] | undefined =>
      (entry$.getValue() as Record<string, unknown>)[keyOf(control$.getValue(), key)] as
        | EntryValueTypes[Key]
        | undefined,
    write(values: Values): void {
      const control = peek(control$)
      const named = Object.entries(values).map(([key, value]) => [keyOf(control, key), value])
      entry$.setValue({ ...peek(entry$), ...Object.fromEntries(named) })
    },
  }
}

/** What its field gives new entries: whoever answers sees it, and can change it. Undefined once there is an answer. */
export function readDefault<Key extends keyof EntryValueTypes>(
  control$: Observable<FormControl>,
  entry$: Observable<NewEntry>,
  key: Key,
): EntryValueTypes[Key] | undefined {
  const { element } = peek(control$)
  if (!element || `${element.uuid}_${key}` in peek(entry$)) return undefined
  return (element.businessData?.[key] ?? undefined) as EntryValueTypes[Key] | undefined
}

/**
 * For a question without an answer. Its field may give new entries a value: what nobody has chosen here would be stored
 * as their answer.
 */
export function storeEmptyAnswer(scope: Scope, control$: Observable<FormControl>, empty: Values): void {
  const run = scope.find(FormRunContext)
  if (!run) return
  const stop = run.onBeforeSubmit(entry => {
    const { element } = peek(control$)
    const given = Object.entries(empty).filter(([key]) => element?.businessData?.[key] != null)
    return { ...Object.fromEntries(given.map(([key, value]) => [`${element?.uuid}_${key}`, value])), ...entry }
  })
  scope.own(stop)
}
