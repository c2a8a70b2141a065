/**
 * One filling in of a form, from the first page until it is sent: the answers, the pages that are open, what follows
 * from the answers.
 *
 * Always true: nothing reaches the list before the form is sent, and then all of it together. What was refused, or got
 * no answer, leaves every answer where it is; sent again, it is the same entry.
 */
import { delay, isEqual, omit, omitBy } from 'es-toolkit'
import {
  defineContext,
  findService,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  type Stop,
  text,
} from '#client/core'
import type { Drawn } from '#client/files'
import { describeError, findLazyService } from '#client/shell'
import { decimalFormatOf, isConfirmed } from '#client/ui'
import type { AllId } from '#contract/define'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import type { CaptchaKey } from '#shared/formats/captcha'
import type { DecimalFormat } from '#shared/formats/numbers'
import { findNextStep, type Holds, makeDuplicateFilter, openRules } from '#shared/forms/answers'
import { countProgress, type FormProgress } from '#shared/forms/demands'
import { type FormPage, numberControls } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { describeRefused } from '../controls/problems'
import { keepAnswers, type PendingEntry } from './kept-answers'

/** On a dead line a look at the server takes long. */
const maxLookMs = 1000

export interface FormRunOptions {
  list: List
  pages: readonly FormPage[]
  /** With it the answers are kept, and the entry counts as sent by this form. */
  formViewId?: AllId | null
  /** Kept answers win over these. */
  entryDefaults?: NewEntry
  /** These win over kept answers, unless those were given to the same ones. */
  entryOverwrites?: NewEntry
  findDuplicates?: boolean
  elementIdsForDuplicateCheck?: readonly number[] | null
  showProgress?: boolean
  showNumberingForControls?: boolean
  hideBranding?: boolean
  /** Null: none is asked for. */
  captcha?: CaptchaKey | null
  waitForServerResponse?: boolean
  /** A sub-form hands its entry to the form around it, which sends it. */
  onCollected?: (entry: PendingEntry) => void
  /** Left without being sent: what stood in it. */
  onLeft?: (answers: NewEntry) => void
}

/** Changes the entry right before it is sent, or rejects: then nothing is. */
export type BeforeSubmit = (entry: NewEntry) => NewEntry | Promise<NewEntry>

export interface FormRun {
  readonly options: FormRunOptions
  readonly entry$: ObservableValue<NewEntry>
  /** The last one is on show; the user came through the others. */
  readonly opened$: Observable<readonly FormPage[]>
  readonly holds$: Observable<Holds>
  readonly progress$: Observable<FormProgress | null>
  /** By the keys of their controls: nobody can answer these at the moment, so nobody has to. */
  readonly closedQuestions$: ObservableValue<ReadonlySet<string>>
  readonly pending$: ObservableValue<readonly PendingEntry[]>
  /** By the key of a control: what stands there and can't be read as an answer. */
  readonly drafts: Map<string, string>
  /** By the key of a control: what was picked to be sent along. */
  readonly files: Map<string, readonly File[]>
  /** By the key of a control. */
  readonly drawings: Map<string, Drawn>
  readonly duplicates$: Observable<{ entries: readonly ListEntry[]; total: number }>
  readonly isBusy$: Observable<boolean>
  readonly failure$: Observable<string | undefined>
  /** The list takes no entries from this person: nobody should learn it after the last page. */
  readonly isClosed$: Observable<boolean>
  /** By the key of a control. */
  readonly prefixes: Readonly<Record<string, string>>
  /** The picture that guests solve here; null while nothing is typed. */
  readonly captcha$: ObservableValue<{ key: string; solution: string } | null>
  readonly asksForCaptcha: boolean
  /** `isFirst`: before those that cost something, such as uploads. */
  onBeforeSubmit(hook: BeforeSubmit, how?: { isFirst?: boolean }): Stop
  goBack(): void
  /** The button of a page whose answers are right. Answers with the entry when it was sent. */
  goOn(page: FormPage): Promise<ListEntry | undefined>
}

/** For the controls of a page. There is none in the designer, where they only show themselves. */
export const FormRunContext = defineContext<FormRun>('form run')
export const NumberingContext = defineContext<Observable<Readonly<Record<string, string>>>>('numbers of questions')

/**
 * By the uuid that was kept with the answers. Storage takes no files, so those of a form that was left stay with the page,
 * as do its drawings: whoever has looked at something else comes back to them.
 */
const broughtAlong = new Map<string, Pick<FormRun, 'files' | 'drawings'>>()

const keepPauseMs = 500
const comparePauseMs = 300
const maxDuplicates = 50
const noDuplicates = { entries: [] as readonly ListEntry[], total: 0 }

/** Guests see nobody whom they could choose, and a question that needs an answer would hold them up. */
const withoutPersons = (pages: readonly FormPage[]): readonly FormPage[] =>
  pages.map(page => ({ ...page, controls: page.controls.filter(({ type }) => type !== 'personsInput') }))

function sayWhy(error: TavrikError, format: DecimalFormat): string {
  if (error.key === 'API_VALIDATION_FAILED' && error.details) return describeRefused(error.details, format)
  // Whoever made the form closed it meanwhile.
  if (['NOT_FOUND', 'FORBIDDEN'].includes(error.key)) return text('FORM.CLOSED')
  return error.key === 'UNKNOWN_ERROR' ? text('FORM.TRY_AGAIN') : describeError(error)
}

export function makeFormRun(scope: Scope, given: FormRunOptions): FormRun {
  const store = scope.service('TavrikStore')
  const users = scope.service('AuthenticationService')
  const isGuest = users.isGuest()
  const options = isGuest ? { ...given, pages: withoutPersons(given.pages) } : given
  const { list, pages, formViewId, captcha = 'tavrik', onCollected } = options
  const listId = list.id

  // ---- Answers
  const keeping =
    formViewId == null || onCollected
      ? undefined
      : keepAnswers(scope.service('DraftStorageService').open(), listId, formViewId)
  const kept = keeping?.read()
  const { entryDefaults, entryOverwrites = {} } = options
  const begun: NewEntry = { ...entryDefaults, ...entryOverwrites }
  // Another column or link gives something else. Where it is the same, what was changed since has the last word.
  const isSameStart = JSON.stringify(kept?.given) === JSON.stringify(entryOverwrites)
  const entry$ = ObservableValue<NewEntry>({
    ...begun,
    ...kept?.entry,
    ...(!isSameStart && entryOverwrites),
    // Only what may have arrived has to be that entry again. Else a tab and its duplicate would both fill in the same one.
    uuid: (kept?.attempt !== undefined && kept.entry.uuid) || createUUID(),
  })
  let attempt = kept?.attempt
  const pending$ = ObservableValue<readonly PendingEntry[]>(kept?.pending ?? [])
  const drafts = new Map(Object.entries(kept?.drafts ?? {}))
  const formerUuid = kept?.entry.uuid ?? ''
  const brought = broughtAlong.get(formerUuid) ?? { files: new Map(), drawings: new Map() }
  broughtAlong.delete(formerUuid)
  let isOver = false
  const keep = () => {
    if (isOver) return
    const entry = omitBy(peek(entry$), (value, key) => isEqual(value, begun[key])) as NewEntry
    keeping?.write({
      entry,
      given: entryOverwrites,
      pending: peek(pending$),
      attempt,
      drafts: Object.fromEntries(drafts),
    })
  }
  if (keeping) {
    scope.own(scope.DebouncedObservableValue(entry$, keepPauseMs).onChange(keep))
    scope.own(pending$.onChange(keep))
    // What was typed last must outlast a reload too.
    scope.listen(window, 'pagehide', keep)
    scope.own(keep)
    scope.own(() => isOver || broughtAlong.set(peek(entry$).uuid as string, brought))
  }
  scope.own(() => isOver || options.onLeft?.(omit(peek(entry$), ['uuid'])))

  // ---- What follows from them
  const opened$ = ObservableValue<readonly FormPage[]>(pages.slice(0, 1))
  const holds$ = scope.ComputedObservableValue(() =>
    openRules(pages, entry$.getValue(), { currentUser: peek(users.currentUser$) }),
  )
  const closedQuestions$ = ObservableValue<ReadonlySet<string>>(new Set())
  const progress$ = scope.ComputedObservableValue(() => {
    if (!options.showProgress) return null
    const closed = closedQuestions$.getValue()
    const open = pages.map(page => ({ ...page, controls: page.controls.filter(({ key }) => !closed.has(key)) }))
    return countProgress(open, entry$.getValue())
  })
  const filter$ = scope.DistinctObservableValue([scope.DebouncedObservableValue(entry$, comparePauseMs)], entry =>
    options.findDuplicates
      ? makeDuplicateFilter(pages, entry, options.elementIdsForDuplicateCheck, peek(users.currentUser$)?.timezone)
      : null,
  )
  const duplicates$ = scope.AsyncComputedObservableValue(
    [filter$],
    async filter => {
      if (!filter) return noDuplicates
      try {
        const found = await store.entries({ listId }).loadForListView({ filter, limit: maxDuplicates })
        return { entries: found.listEntries, total: found.countData.filteredTotal }
      } catch {
        // Whoever may read nothing there goes without.
        return noDuplicates
      }
    },
    noDuplicates,
  )

  const { setupObservablePermissions } = store.currentUser()
  const isPermitted$ = scope.setupObservableValue(
    setupObservablePermissions({ listId, permissions: ['createListEntries'] }),
  )

  // ---- Sending
  const hooks = new Map<BeforeSubmit, boolean>()
  const isBusy$ = ObservableValue(false)
  const failure$ = ObservableValue<string | undefined>(undefined)
  const captcha$ = ObservableValue<{ key: string; solution: string } | null>(null)
  const isAskedForCaptcha = isGuest && !onCollected && captcha !== 'none' && captcha !== null
  const { captchaScriptUrl, captchaSiteKey } = scope.service('globals')
  const usesProvider = isAskedForCaptcha && captcha === 'recaptcha' && Boolean(captchaScriptUrl && captchaSiteKey)
  const openProvider = usesProvider ? findLazyService(scope, 'RecaptchaService') : undefined
  if (openProvider) void openProvider().then(provider => provider.preloadDependencies())

  async function getCaptcha() {
    if (!openProvider) return isAskedForCaptcha ? peek(captcha$) : null
    try {
      return { key: 'recaptcha', solution: await (await openProvider()).getRecaptchaToken() }
    } catch (error) {
      console.error('The provider of captchas gave no token', error)
      throw new TavrikError('BAD_REQUEST', undefined, text('RECAPTCHA_FAILED_MESSAGE'))
    }
  }

  async function send(): Promise<ListEntry> {
    const ordered = [...hooks].sort(([, one], [, other]) => Number(other) - Number(one))
    let entry = peek(entry$)
    for (const [hook] of ordered) entry = await hook(entry)
    const values = omit(entry, ['uuid'])
    const said = JSON.stringify(values)
    // The same answers are the same entry, however often they are sent. Other ones must not get lost behind the first.
    if (attempt !== undefined && attempt !== said) entry$.setValue({ ...peek(entry$), uuid: createUUID() })
    attempt = said
    keep()
    const uuid = peek(entry$).uuid as string
    // Entries of sub-forms whose reference was removed meanwhile are not wanted any more.
    const named = new Set(Object.values(values).flatMap(value => (Array.isArray(value) ? value : [])) as unknown[])
    const wanted = peek(pending$).filter(each => named.has(each.uuid))
    if (onCollected) {
      const collected = { listId, uuid, values, formViewId: formViewId as AllId, displayString: titleOf(values, pages) }
      for (const each of [...wanted, collected]) onCollected(each)
      return { sortOrder: 0, ...values, listId, uuid, displayString: collected.displayString } as ListEntry
    }
    const solved = await getCaptcha()
    const target = store.entry({ listId, uuid })
    const answers = await store.dispatchTogether(
      [
        ...wanted.map(each =>
          store.entry(each).submit({ entry: { ...each.values, uuid: each.uuid }, formViewId: each.formViewId }),
        ),
        formViewId == null ? target.create(values) : target.submit({ entry: { ...values, uuid }, formViewId }),
      ],
      { captcha: solved, addToUndoStack: false, waitForServerResponse: options.waitForServerResponse },
    )
    return answers.at(-1) as ListEntry
  }

  /** Whoever presses again has often got the line back just now, before the page noticed. */
  async function isReachable(): Promise<boolean> {
    if (peek(store.isOnline$)) return true
    const found = new Promise<unknown>(go => scope.own(ObservableValue.when(store.isOnline$, go)))
    // This only begins to look: what it finds comes by `isOnline$`. Should the store itself be gone, the wait below ends as well.
    store.checkConnection().catch(() => {})
    await Promise.race([found, delay(maxLookMs)])
    return peek(store.isOnline$)
  }

  async function submit(isLast: boolean, page: FormPage): Promise<ListEntry | undefined> {
    if (peek(isBusy$)) return undefined
    isBusy$.setValue(true)
    failure$.setValue(undefined)
    try {
      if (isLast && peek(duplicates$).total > 0) {
        const question = scope.service('TavrikConfirmService').confirm({
          title: text('POTENTIAL_DUPLICATES'),
          text: text('POTENTIAL_DUPLICATES_INSTRUCTIONS'),
          okButtonText: page.submitButtonText || text('FORM.SUBMIT'),
        })
        if (!(await isConfirmed(question))) return undefined
      }
      if (options.waitForServerResponse && !(await isReachable())) {
        failure$.setValue(text('FORM.OFFLINE'))
        return undefined
      }
      const entry = await send()
      isOver = true
      keeping?.clear()
      return entry
    } catch (error) {
      if (error !== answerIsWrong) {
        console.error('An error occurred when submitting the form.', error)
        const known = TavrikError.from(error)
        failure$.setValue(text('FORM.NOT_SENT', { why: sayWhy(known, decimalFormatOf(scope)) }))
      }
      return undefined
    } finally {
      isBusy$.setValue(false)
    }
  }

  return {
    options,
    entry$,
    pending$,
    drafts,
    ...brought,
    opened$: opened$.readOnly(),
    holds$,
    duplicates$,
    captcha$,
    isBusy$: isBusy$.readOnly(),
    failure$: failure$.readOnly(),
    // Without a connection nobody knows.
    isClosed$: scope.ComputedObservableValue(() => isPermitted$.getValue() === false && store.isOnline$.getValue()),
    prefixes: numberControls(pages, options.showNumberingForControls),
    asksForCaptcha: isAskedForCaptcha && !openProvider,
    progress$,
    closedQuestions$,
    onBeforeSubmit(hook, { isFirst = false } = {}) {
      hooks.set(hook, isFirst)
      return () => void hooks.delete(hook)
    },
    goBack() {
      failure$.setValue(undefined)
      if (peek(opened$).length > 1 && !peek(isBusy$)) opened$.setValue(peek(opened$).slice(0, -1))
    },
    async goOn(page) {
      if (peek(isBusy$)) return undefined
      const next = findNextStep(page, pages, peek(holds$))
      if (next.type === 'submit') return submit(next.isLast, page)
      opened$.setValue([...peek(opened$), next.page])
      return undefined
    },
  }
}

/** Thrown by a question that says itself what is wrong. */
export const answerIsWrong = new Error('An answer is wrong')

/** As the list will call the entry: by its first text. */
function titleOf(values: NewEntry, pages: readonly FormPage[]): string | null {
  const primary = pages.flatMap(({ controls }) => controls).find(({ element }) => element?.isPrimary)?.element
  return (primary && values[`${primary.uuid}_text`]) || null
}

/** The page may have been opened before the areas are there; some questions need them. */
export const loadAreas = (scope: Scope): Promise<void> => Promise.resolve(findService(scope, 'Areas')?.add())
