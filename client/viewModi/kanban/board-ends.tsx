/** Behind the last column, and below the last section: what adds another. */
import { explainDone } from '#client/controls'
import { component, directive, ObservableValue, peek, text } from '#client/core'
import { Button, holdTypingForNextField, Input, whenComposed } from '#client/ui'
import type { BoardAxis } from './board/board'
import { isOfPeople, type Track, trackOf } from './board/combinations'
import type { Kanban } from './kanban-controller'
import { makeTrackEditing } from './track-editing'

export const AddTrack = component<{ kanban: Kanban; axis: BoardAxis }>('tavrikKanbanAddTrack', (props, scope) => {
  const kanban = peek(props.kanban$)
  const axis = peek(props.axis$)
  const { board, context } = kanban
  const element$ = axis === 'x' ? board.x$ : board.y$
  const editing = makeTrackEditing(scope, kanban)
  const dialogs = scope.service('TavrikUiDialogService')
  const isTyping$ = ObservableValue(false)
  const isSaving$ = ObservableValue(false)
  const name$ = ObservableValue('')

  /** Ended by Enter while the column is being made. */
  const linesAhead: string[] = []

  function end(): void {
    isTyping$.setValue(false)
    name$.setValue('')
    linesAhead.length = 0
  }
  /** The new one is there to be filled. */
  const goTo = (id: number) =>
    scope.after(0, () =>
      whenComposed(() => {
        const added = trackOf([id])
        const column = kanban.tracksOf('x')[0]
        const section = kanban.tracksOf('y')[0]
        const cell = board.cellAt(axis === 'x' ? added : (column as Track), axis === 'y' ? added : (section as Track))
        // With the blank at its end: the next word may be typed on the other side.
        const typed = [...linesAhead, peek(name$)].join('\n').trimStart()
        isSaving$.setValue(false)
        end()
        if (!peek(context.rights.canCreate$) || kanban.usesDialogForNewEntries()) {
          void kanban.showCell(cell)
          isTyping$.setValue(typed !== '')
          name$.setValue(typed)
          return
        }
        // What came before the line for its first entry is there is meant for it.
        holdTypingForNextField(typed, document.activeElement ?? undefined)
        kanban.openAddLine(cell, 'bottom')
      }),
    )
  async function create(): Promise<void> {
    const element = peek(element$)
    const name = peek(name$).trim()
    if (!element || !name) return
    name$.setValue('')
    if (peek(isSaving$)) {
      linesAhead.push(name)
      return
    }
    isSaving$.setValue(true)
    try {
      const { id } = await editing.addCategory(element, name)
      goTo(id)
    } catch (error) {
      // What was typed stays, to be tried again.
      console.error('A column was not added', error)
      const typed = peek(name$).trim()
      if (typed) linesAhead.push(typed)
      name$.setValue(name)
      isSaving$.setValue(false)
      scope.service('ToastService').error(text('KANBAN_VIEW.ERRORS.NOT_ADDED'), { message: name })
    }
  }
  async function addPerson(event: MouseEvent): Promise<void> {
    const list = peek(context.list$)
    const toggleElement = event.currentTarget as Element
    const appConfig = scope.service('appConfig')
    const invite = appConfig.getInContext('canListBeShared', { list }) ? appConfig.getInContext('addListMember') : null
    const excludedUserIds = kanban.tracksOf(axis).flatMap(({ ids }) => (ids.length === 1 ? ids : []))
    const given = { listId: list.id, excludedUserIds }
    // All members have a column already: another one is somebody who is new here.
    const user = invite
      ? await invite({ list, toggleElement })
      : await dialogs.show('SelectPersonDialog', given, { mode: 'dropdown', toggleElement })
    if (!user) return
    await editing.addPerson(axis, user.id)
    goTo(user.id)
  }
  /** Left empty it goes; with a name it waits. */
  const attach = directive<HTMLElement>(element => {
    const life = scope.child('new column')
    life.after(0, () => element.querySelector('input')?.focus())
    life.listen<KeyboardEvent>(element, 'keydown', event => {
      if (event.key !== 'Escape' || event.isComposing) return
      event.stopPropagation()
      if (!peek(isSaving$)) end()
    })
    life.listen<FocusEvent>(element, 'focusout', ({ relatedTarget }) => {
      if (element.contains(relatedTarget as Element | null)) return
      if (!peek(name$).trim() && !peek(isSaving$)) end()
    })
    return () => life.end()
  })
  const submit = (event: Event) => {
    event.preventDefault()
    void create()
  }

  return () => {
    const element = element$.getValue()
    if (!element) return null
    const label = text('KANBAN_VIEW.KANBAN_ACTIONS.ADD_CATEGORY', { category: element.name })
    if (isOfPeople(element))
      return (
        <Button kind="quiet" icon="user-plus" onPress={event => void addPerson(event as MouseEvent)}>
          {text('ADD_MEMBER')}
        </Button>
      )
    if (!isTyping$.getValue())
      return (
        <Button kind="quiet" icon="plus" onPress={() => isTyping$.setValue(true)}>
          {label}
        </Button>
      )
    const whatIsDone = explainDone(context.list$.getValue(), element)
    return (
      <form class="tavrik-kanban-view__add" ref={attach as never} onSubmit={submit}>
        <Input value$={name$} label={label} placeholder={label} />
        {whatIsDone && <p class="ui-field__hint">{whatIsDone}</p>}
        <Button isBusy={isSaving$.getValue()} onPress={() => void create()}>
          {text('BUTTONS.CREATE')}
        </Button>
      </form>
    )
  }
})
