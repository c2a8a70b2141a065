/** Entries of another list: picked there, or made by a form of that list, which is sent together with this one. */

import { findChildList, makeEntrySummary } from '#client/controls'
import {
  allIdOf,
  component,
  device,
  getListEntryNameForList,
  nameInSentence,
  ObservableValue,
  peek,
  text,
} from '#client/core'
import { Button, DialogToggle, Icon, Notice } from '#client/ui'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type FormSettings, readPages } from '#shared/forms/pages'
import { FormRunContext, type FormRunOptions } from '../../run/form-run'
import type { PendingEntry } from '../../run/kept-answers'
import { answerOf } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'
import { followClosed } from './follow-closed'
import { guestNotices } from './guest-notices'

export const ReferencesControl = component<ControlProps>(
  'tavrikFormViewReferencesInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const run = scope.find(FormRunContext)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const toasts = scope.service('ToastService')
    const uuidsOf = () => read('references') ?? []
    const pending$ = run?.pending$ ?? ObservableValue<readonly PendingEntry[]>([])
    const childList$ = ObservableValue<List | undefined>(undefined)
    const childElements$ = ObservableValue<readonly ListElement[]>([])
    const summarize = makeEntrySummary(
      scope.service('ElementsTextTemplates'),
      childElements$,
      peek(control$).hiddenListElementUuids,
    )
    const known$ = ObservableValue<readonly ListEntry[]>([])
    const shown$ = scope.ComputedObservableValue(() => {
      const made = pending$
        .getValue()
        .map(({ values, ...entry }) => ({ sortOrder: 0, ...values, ...entry }) as ListEntry)
      const all = [...known$.getValue(), ...made]
      return uuidsOf().flatMap(uuid => all.find(each => each.uuid === uuid) ?? [])
    })

    /** What a guest may not see is as if it were not there. */
    const silently = async <T,>(loading: Promise<T>): Promise<T | undefined> => loading.catch(() => undefined)
    const { element } = peek(control$)
    const found = element && findChildList(scope, element)
    const isClosed$ = followClosed(scope, control$, found)
    if (run)
      scope.own(
        isClosed$.onChange(isClosed => {
          const { key } = peek(control$)
          const others = [...peek(run.closedQuestions$)].filter(each => each !== key)
          run.closedQuestions$.setValue(new Set(isClosed ? [...others, key] : others))
        }),
      )
    const asked$ = scope.ComputedObservableValue(() => {
      const control = control$.getValue()
      return run && isClosed$.getValue() ? { ...control, required: false } : control
    })
    async function open() {
      const { filterUUID, formViewUUID } = peek(control$)
      const childList = found && (await silently(found))
      if (!childList) return undefined
      const listId = childList.id
      const [listElements = [], filter, form] = await Promise.all([
        silently(store.elements({ listId }).load()),
        filterUUID ? silently(store.listFilter({ listId, uuid: filterUUID }).load()) : undefined,
        formViewUUID ? silently(store.listView({ listId, uuid: formViewUUID }).load()) : undefined,
      ])
      childList$.setValue(childList)
      childElements$.setValue(listElements)
      return { childList, listElements, filterTree: (filter?.filterTree ?? null) as FilterTree | null, form }
    }
    const opened = open()

    // Answers that were kept name entries only. One that is gone leaves the answer.
    const kept = peek(scope.ComputedObservableValue(uuidsOf)).filter(uuid =>
      peek(pending$).every(each => each.uuid !== uuid),
    )
    if (kept.length)
      void opened.then(async target => {
        const entries =
          target && (await silently(store.entries({ listId: target.childList.id }).loadViaUUID({ uuids: kept })))
        if (!entries) return
        known$.setValue([...peek(known$), ...entries])
        const gone = kept.filter(uuid => entries.every(entry => entry.uuid !== uuid))
        if (gone.length) write({ references: (peek(entryUuids$) ?? []).filter(uuid => !gone.includes(uuid)) })
      })
    const entryUuids$ = scope.ComputedObservableValue(uuidsOf)

    const nameOf = (list: List | undefined) => (list ? getListEntryNameForList({ list }) : '')
    function add(entry: ListEntry): void {
      known$.setValue([...peek(known$), entry])
      const { multiple } = peek(control$)
      write({ references: multiple ? [...new Set([...peek(entryUuids$), entry.uuid])] : [entry.uuid] })
    }
    function remove(uuid: string): void {
      write({ references: peek(entryUuids$).filter(each => each !== uuid) })
      pending$.setValue(peek(pending$).filter(each => each.uuid !== uuid))
    }

    /** What stood in a sub-form that was left stands there again in the next one. */
    let left: NewEntry = {}
    /** The entry waits until this form is sent. */
    async function fillSubForm(values: NewEntry): Promise<ListEntry | undefined> {
      const target = await opened
      if (!target?.form || !run) return undefined
      const { childList: list, form, listElements } = target
      const settings = form.settings as FormSettings
      const options: FormRunOptions = {
        ...settings,
        list,
        formViewId: allIdOf(form),
        pages: readPages({ settings, list, listElements }, text),
        entryDefaults: { ...left, ...values },
        captcha: null,
        onLeft: answers => {
          left = answers
        },
        onCollected(made) {
          left = {}
          pending$.setValue([...peek(pending$), made])
        },
      }
      return dialogs.show('FormDialog', { options })
    }
    async function create(): Promise<void> {
      const target = await opened
      if (!target) return void toasts.error(text('FORM.LIST_CLOSED'), { message: text('ERRORS.FORBIDDEN.DESCRIPTION') })
      const { filterTree, childList } = target
      const userId = scope.service('AuthenticationService').getCurrentUserId()
      const matched = filterTree
        ? await silently(
            store.entries({ listId: childList.id }).tryToMatchFilter({ listEntry: {}, filter: filterTree, userId }),
          )
        : {}
      const made = await fillSubForm(matched ?? {})
      if (made) add(made)
    }
    async function pick() {
      const target = await opened
      if (!target) {
        toasts.error(text('FORM.LIST_CLOSED'), { message: text('ERRORS.FORBIDDEN.DESCRIPTION') })
        return null
      }
      const { allowCreation, hiddenListElementUuids } = peek(control$)
      return dialogs.createDialog(
        'SelectReferenceDialog',
        {
          childList: target.childList,
          chosenUUIDs: peek(entryUuids$),
          hiddenListElementUuids,
          filter: target.filterTree,
          allowCreation: Boolean(target.form || allowCreation) && run !== undefined,
          ...(target.form && {
            createEntry: async ({ listEntryPrototype }: { listEntryPrototype: NewEntry }) =>
              (await fillSubForm(listEntryPrototype)) as ListEntry,
          }),
        },
        { mode: device.isPhone ? 'modal' : 'dropdown' },
      )
    }

    const error$ = scope.ComputedObservableValue(() =>
      isClosed$.getValue() && !uuidsOf().length ? undefined : findWrong(control$, entry$),
    )
    const drawEntry = (entry: ListEntry) => {
      const { uuid, displayString } = entry
      const summary = summarize(entry)
      const name = displayString || summary || nameOf(childList$.getValue())
      return (
        <div key={uuid} class="tavrik-question__row">
          <span class="ui-truncate" dir="auto">
            {name}
            {displayString && summary && <span class="ui-row__sub ui-truncate">{summary}</span>}
          </span>
          <Button kind="quiet" size="s" icon="x" label={text('FORM.REMOVE', { name })} onPress={() => remove(uuid)} />
        </div>
      )
    }
    const drawAdd = () => {
      const { placeholder, allowSearch, multiple } = control$.getValue()
      const childList = childList$.getValue()
      const name = childList ? nameInSentence(childList) : ''
      const words = allowSearch
        ? text('CONTROLS.REFERENCES.ADD_REFERENCE', { entryName: name })
        : text('FORM.ADD_ENTRY', { name })
      const content = (
        <>
          <Icon name="plus" />
          {placeholder || words}
        </>
      )
      if (!allowSearch)
        return (
          <button type="button" class="tavrik-form-drop" onClick={() => void create()}>
            {content}
          </button>
        )
      return (
        <DialogToggle opens={pick} onResult={entry => entry && add(entry)} choosesSeveral={multiple}>
          <button type="button" class="tavrik-form-drop">
            {content}
          </button>
        </DialogToggle>
      )
    }
    /** Whoever designs the form hears of it there: it is mostly published after its questions were made. */
    const drawNotices = () => {
      const { element } = control$.getValue()
      const childList = childList$.getValue()
      if (run || !element) return null
      if (isClosed$.getValue()) return <Notice kind="warning">{text('FORM.SETTINGS.LIST_CLOSED')}</Notice>
      if (!childList) return null
      const lists = scope.service('WorkspacesAndListsLiveCache').allListsById$.getValue()
      return guestNotices(lists[element.listId], lists[childList.id] ?? childList, control$.getValue())
    }
    return () => {
      const shown = shown$.getValue()
      const isClosed = run && isClosed$.getValue()
      return (
        <Question control$={asked$} error$={error$}>
          {shown.map(drawEntry)}
          {isClosed && !shown.length && <p class="ui-muted">{text('FORM.REFERENCES_CLOSED')}</p>}
          {!isClosed && (control$.getValue().multiple || !shown.length) && drawAdd()}
          {drawNotices()}
        </Question>
      )
    }
  },
)
