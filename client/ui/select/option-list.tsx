import './select.css'
import type { ComponentChildren, CSSProperties, JSX } from 'preact'
import {
  component,
  directive,
  EventKeyCodes,
  insertTextAtCaretPosition,
  isHasty,
  isTextField,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  text,
  uniqueName,
} from '#client/core'
import { Checkbox } from '../controls/box'
import { iconOf } from '../icons/class-names.mjs'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { holdKeysOf, isLetter, isTypingKeys, type TypingStep, typeKeys } from '../input/early-typing'
import { Input } from '../input/input'
import { tip } from '../marks/tooltip'
import { ScrollPane } from '../scroll/scroll-pane'
import { classes } from '../styles/classes'
import { type Choices, readerOf } from './options'

interface OptionListProps<T> {
  choices: Choices<T>
  options: readonly T[]
  label?: string
  /** Several can be chosen, and each has a box. */
  isMultiple?: boolean
  hasSearch?: boolean
  /** The search shows only once somebody types. Else that is so for options that are taken in at a glance. */
  isSearchUnseen?: boolean
  /** What is typed, for whoever searches elsewhere: then all options are shown, since they are what was found. */
  query$?: ObservableValue<string>
  isSearching?: boolean
  /** What is shown was found for other words than those that are typed by now. */
  isOutdated?: boolean
  emptyText?: string
  /** What is typed could not be searched. Nothing then says that it is not there, so nobody makes it once more. */
  hasFailed?: boolean
  /** Stands below the options, such as that there are more. */
  note?: string
  /** Stands above the options, for choosing none of them. */
  none?: string
  hasCreateIcon?: boolean
  /** What stands below a title only tells it from others: its beginning is enough. */
  hasShortSubTitles?: boolean
  /** Nothing that was found is what is typed: making it comes first, and is what Enter does. */
  createsFirst?: boolean
  isSelected: (option: T | null) => boolean
  /** Counts as selected because of others that are. */
  isImplied?: (option: T) => boolean
  styleOf?: (option: T, isSearching: boolean) => CSSProperties | null
  /** By the key Enter people mean this one and no other. */
  onPress: (option: T | null, isByEnter: boolean) => void
  onCreate: () => void
  /** Enter behind the last choice: what is chosen by now is right. Over a cell that closes it. */
  onFinish?: () => void
  overCell?: OverCell
}
/** There Tab means the next cell, as behind a text, and not the button below the options: Shift and Tab lead to that. */
export interface OverCell {
  /** `choose` takes what was typed and found. Answers whether Tab leads on. */
  leave(choose: () => void): boolean
  /** Whether there is a next cell at all: the same dialogs open from rows and forms. */
  leadsOn?: boolean
  /** Making what is not there yet is as light as choosing: Tab does it, too. */
  makesNew?: boolean
  /** What stands there is right. */
  close(): void
}

interface Entry {
  id: string
  title: string
  subTitle?: string | null
  hint?: string | undefined
  icon?: IconName
  left?: ComponentChildren
  style?: CSSProperties | null
  isDisabled?: boolean
  isSelected?: boolean
  isImplied?: boolean
  hasNoBox?: boolean
  leadsOn?: boolean
  press: (isByEnter: boolean) => void
}
interface Group {
  title?: string | null
  hint?: string | null
  entries: readonly Entry[]
}

/** What somebody did last, which says what Enter and Tab mean. */
interface Progress {
  /** And has typed nothing since. */
  hasChosen?: boolean
  /** By the arrows. */
  isMoved?: boolean
  /** Behind a name that found nothing stands what was meant for the next cell, and nobody has looked at it yet. */
  isTypedOn?: boolean
}

/** Up to so many are taken in at a glance: their search shows only once somebody types. */
const glance = 7
/** A search that takes longer shows that it runs. */
const patienceMs = 200
/** Where a choice could not be made after all, its search stays. */
const leavingMs = 5000

/** Options in their groups. Typing searches them, arrows and Enter choose, wherever in it the focus is. */
export const OptionList = component<OptionListProps<unknown>>('tavrikUiOptionList', (props, scope) => {
  const {
    options$,
    label$,
    isMultiple$,
    hasSearch$,
    emptyText$,
    none$,
    isSelected,
    isImplied,
    styleOf,
    onPress,
    onCreate,
    overCell$,
    hasCreateIcon$,
    hasShortSubTitles$,
  } = props
  const choices = peek(props.choices$)
  const { keyOf, titleOf, find, groupsOf } = readerOf(choices)
  const listId = uniqueName('tavrik-ui-select')
  const isFoundElsewhere = peek(props.query$) !== undefined
  const query$ = isFoundElsewhere ? props.query$ : ObservableValue('')
  /** Where the arrows have led to. */
  const reached$ = ObservableValue<string | undefined>(undefined)

  const entryOf = (option: unknown): Entry => ({
    id: `${listId}-${keyOf(option)}`,
    title: titleOf(option),
    subTitle: choices.getSubTitleForOption?.(option),
    hint: choices.getTipForOption?.(option),
    icon: iconOf(choices.getIconClassNamesForOption?.(option)),
    left: choices.drawIconForOption?.(option),
    style: styleOf(option, query$.getValue() !== ''),
    isDisabled: choices.isOptionDisabled?.(option),
    leadsOn: choices.doesOptionLeadOn?.(option),
    isSelected: isSelected(option),
    isImplied: isImplied(option),
    press: isByEnter => onPress(option, isByEnter),
  })
  const none = (title: string): Entry => ({
    id: `${listId}--none`,
    title,
    isSelected: isSelected(null),
    press: isByEnter => onPress(null, isByEnter),
  })
  const creation = (): Entry => ({
    id: `${listId}--create`,
    title: choices.createOptionButtonTranslateId
      ? text(choices.createOptionButtonTranslateId)
      : (choices.createButtonText ?? text('BUTTONS.CREATE')),
    icon: hasCreateIcon$.getValue() === false ? undefined : 'plus',
    hasNoBox: true,
    press: onCreate,
  })
  const found$ = scope.ComputedObservableValue(() =>
    isFoundElsewhere ? options$.getValue() : find(options$.getValue(), query$.getValue()),
  )
  const groups$ = scope.ComputedObservableValue((): readonly Group[] => {
    const noneTitle = !query$.getValue() && none$.getValue()
    const createsFirst = Boolean(props.createsFirst$.getValue())
    // Alone until the first options come, it would be pressed instead of one of them.
    const isFilling = props.isSearching$.getValue() && !query$.getValue() && !found$.getValue().length
    const isUnknown = props.hasFailed$.getValue() && !found$.getValue().length
    const creations = choices.createOption && !isFilling && !isUnknown ? [{ entries: [creation()] }] : []
    return [
      ...(createsFirst ? creations : []),
      ...(noneTitle ? [{ entries: [none(noneTitle)] }] : []),
      ...groupsOf(found$.getValue()).map(([key, options]) => ({
        title: choices.getTitleForGroup?.(key),
        hint: choices.getHintForGroup?.(key),
        entries: options.map(entryOf),
      })),
      ...(createsFirst ? [] : creations),
    ]
  })
  const entries$ = scope.ComputedObservableValue(() =>
    groups$.getValue().flatMap(({ entries }) => entries.filter(({ isDisabled }) => !isDisabled)),
  )
  /** What Enter means: where the arrows are, else the first that a search finds, else the present choice. */
  const active$ = scope.ComputedObservableValue(() => {
    const entries = entries$.getValue()
    return (
      entries.find(({ id }) => id === reached$.getValue()) ??
      (query$.getValue() ? entries[0] : entries.find(({ isSelected }) => isSelected))
    )
  })

  let search: HTMLInputElement | null = null
  let progress: Progress = {}
  const isTyped = () => peek(query$) !== '' && !progress.hasChosen
  let enteredAt = performance.now()
  /** Over a cell a name says what shall stand there, so it takes out nothing. */
  const isNamedAgain = (entry: Entry | undefined) =>
    Boolean(entry?.isSelected && peek(overCell$)) && isTyped() && peek(reached$) === undefined
  const choose = (entry: Entry | undefined, isByEnter: boolean) => {
    const stays = isByEnter && isNamedAgain(entry)
    progress = { hasChosen: true }
    if (isByEnter) enteredAt = performance.now()
    if (!stays) entry?.press(isByEnter)
    else if (!peek(isMultiple$)) peek(overCell$)?.close()
    // The next name takes its place.
    if (isByEnter && search === document.activeElement) search?.select()
  }

  // Enter, Tab or an arrow before the answer mean what will be found, not what still stands there. Fast typists are
  // further by then: what they type meanwhile comes behind it.
  let takeHeld: (() => readonly TypingStep[]) | undefined
  const isWaiting = () => peek(query$) !== '' && peek(reached$) === undefined && peek(props.isOutdated$) === true
  function stopWaiting(): readonly TypingStep[] {
    const keys = takeHeld?.() ?? []
    takeHeld = undefined
    return keys
  }
  scope.own(stopWaiting)
  // The answer is not on the screen yet when it is told.
  scope.own(props.isOutdated$.onChange(() => scope.after(0, () => isWaiting() || void typeKeys(stopWaiting()))))
  /** It closes the dialog. What is typed meanwhile is for whatever comes then. */
  async function chooseOnly(entry: Entry, field: Element): Promise<void> {
    choose(entry, true)
    const takeBehind = holdKeysOf(field)
    // What is made anew has to be stored before.
    const until = performance.now() + leavingMs
    while (field === document.activeElement && performance.now() < until) await new Promise(requestAnimationFrame)
    void typeKeys(takeBehind())
  }
  /** What was found may be chosen already, and stays so. Words that found nothing stay, too. */
  function leave(): boolean {
    const overCell = peek(overCell$)
    const mayChoose = isTyped()
    const entry = peek(active$)
    if (!overCell || (mayChoose && (!entry || (entry.hasNoBox && !overCell.makesNew)))) return false
    return overCell.leave(() => {
      if (mayChoose && !entry?.isSelected) choose(entry, true)
    })
  }
  /**
   * What found nothing stays, and so does the focus: what is typed for the next cell stands behind it, apart, and presses
   * no button below. Another Tab leads there.
   */
  function stay(): boolean {
    const isAsked = peek(overCell$)?.leadsOn && isTyped() && (peek(active$)?.hasNoBox ?? true)
    if (!isAsked || !search || search.value.endsWith(' ')) return false
    insertTextAtCaretPosition(' ')
    progress = { isTypedOn: true }
    return true
  }
  /** Whoever has typed nothing and gone nowhere says by Enter that the choice is right: that takes nothing out. */
  const isRight = () => !isTyped() && !progress.isMoved && (peek(isMultiple$) || peek(overCell$))
  function finish({ repeat, timeStamp }: KeyboardEvent): void {
    // Many people press Enter twice, also to open a list.
    if (repeat || isHasty(enteredAt, timeStamp)) return
    const overCell = peek(overCell$)
    if (overCell) overCell.close()
    else props.onFinish()
  }
  const isSlow$ = scope.DebouncedObservableValue(props.isSearching$, patienceMs)

  const show = () => document.getElementById(peek(active$)?.id ?? '')?.scrollIntoView({ block: 'nearest' })
  const opens = directive(() => scope.after(0, show))
  const move = (by: 1 | -1) => {
    progress = { ...progress, isMoved: true }
    const entries = peek(entries$)
    const active = peek(active$)
    const present = active ? entries.indexOf(active) : -1
    reached$.setValue(entries.at(present < 0 && by < 0 ? -1 : (present + by) % entries.length)?.id)
    scope.after(0, show)
  }
  const click = (entry: Entry) => {
    reached$.setValue(entry.id)
    choose(entry, false)
  }
  const hears = directive((list: HTMLElement) => {
    search = list.querySelector('[role=combobox]')
    // A click leaves the focus on the options. Phones and tablets open their keyboard only when asked, so nothing has it
    // there: whoever types has another one.
    scope.listen<KeyboardEvent>(
      document,
      'keydown',
      event => {
        const focused = document.activeElement
        const around = tavrikIsOnMobile ? list.closest('[role=dialog]') : list
        if (!around?.contains(focused) || isTextField(focused) || event.key === ' ') return
        if (event.key !== 'Backspace' && !isLetter(event)) return
        search?.focus()
        // The next name takes its place.
        if (progress.hasChosen) search?.select()
      },
      { capture: true },
    )
    return scope.listen<KeyboardEvent>(list, 'keydown', event => {
      const { key, target, ctrlKey, metaKey, altKey, shiftKey } = event
      const isEnter = event.keyCode === EventKeyCodes.Enter && !ctrlKey && !metaKey
      const isTab = key === 'Tab' && target === search && !(ctrlKey || metaKey || altKey || shiftKey)
      const isPress = isEnter || (key === ' ' && !isTextField(target))
      const active = peek(active$)
      if (event.isComposing) return
      if (progress.isTypedOn && (isEnter || key === 'Backspace' || key.startsWith('Arrow'))) {
        progress = {}
        // It ended the next cell, and makes nothing of both names. Another one does.
        if (isEnter) return event.preventDefault()
      }
      const isLeading = isEnter || key === 'ArrowDown' || key === 'ArrowUp' || (isTab && peek(overCell$))
      if (search && isLeading && isWaiting()) takeHeld ??= holdKeysOf(search, event)
      else if (key === 'ArrowDown') move(1)
      else if (key === 'ArrowUp') move(-1)
      else if (isEnter && isRight()) finish(event)
      // Behind one that was held come others.
      else if (search && isEnter && active && !peek(isMultiple$) && (peek(overCell$) || isTypingKeys()))
        void chooseOnly(active, search)
      else if (isPress && active) choose(active, isEnter)
      else if (!isTab || !(leave() || stay())) return
      event.preventDefault()
    })
  })

  const drawSearch = () => (
    <div
      class={classes(
        'tavrik-ui-select__search',
        !query$.getValue() &&
          (props.isSearchUnseen$.getValue() ?? (!isFoundElsewhere && options$.getValue().length <= glance)) &&
          'tavrik-ui-select__search--unused',
      )}
    >
      <Input
        value$={query$}
        onChange={() => {
          reached$.setValue(undefined)
          progress = { isTypedOn: Boolean(progress.isTypedOn && peek(query$)) }
          // An Escape before them empties it only now.
          if (!peek(query$)) stopWaiting()
        }}
        icon="search"
        placeholder={text('GLOBAL_SEARCH.SEARCH')}
        label={label$.getValue() || text('GLOBAL_SEARCH.SEARCH')}
        clearable
        resetOnEsc
        isLoading={props.isSearching$.getValue() && isSlow$.getValue()}
        autofocus
        attributes={{
          role: 'combobox',
          'aria-expanded': true,
          'aria-controls': listId,
          'aria-activedescendant': active$.getValue()?.id,
          autocomplete: 'off',
          spellcheck: false,
        }}
      />
    </div>
  )
  return () => {
    const hasSearch = hasSearch$.getValue()
    const isMultiple = isMultiple$.getValue()
    const activeId = active$.getValue()?.id
    return (
      <div class={classes('tavrik-ui-select', hasShortSubTitles$.getValue() && 'tavrik-ui-select--short')} ref={hears}>
        {hasSearch && drawSearch()}
        <ScrollPane axis="y" class="tavrik-ui-select__options">
          <div
            ref={opens}
            id={listId}
            role="listbox"
            aria-label={label$.getValue()}
            aria-multiselectable={isMultiple}
            tabIndex={hasSearch ? -1 : 0}
            autofocus={!hasSearch}
            aria-activedescendant={activeId}
          >
            {!found$.getValue().length && !props.isSearching$.getValue() && (
              <p class="tavrik-ui-select__empty">
                {props.hasFailed$.getValue()
                  ? text('UI.LOADED.FAILED.TITLE')
                  : query$.getValue()
                    ? text('UI.NOTHING_FOUND.TITLE')
                    : emptyText$.getValue()}
              </p>
            )}
            {groups$.getValue().map(({ title, hint, entries }, index) => (
              // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place among options
              <div key={index} class="tavrik-ui-select__group" role="group" aria-label={title ?? undefined}>
                {title && <div class="tavrik-ui-select__heading">{title}</div>}
                {hint && <div class="tavrik-ui-select__hint">{hint}</div>}
                {entries.map(entry => (
                  <Option
                    key={entry.id}
                    {...entry}
                    hasBox={isMultiple && !entry.hasNoBox}
                    isActive={entry.id === activeId}
                    onClick={() => click(entry)}
                  />
                ))}
              </div>
            ))}
          </div>
        </ScrollPane>
        {props.note$.getValue() && <p class="tavrik-ui-select__empty">{props.note$.getValue()}</p>}
      </div>
    )
  }
}) as unknown as <T>(props: OptionListProps<T>) => JSX.Element

interface OptionProps extends Entry {
  hasBox?: boolean
  isActive: boolean
  onClick: () => void
}

const Option = ({
  id,
  title,
  subTitle,
  hint,
  icon,
  left,
  style,
  isDisabled,
  isSelected = false,
  isImplied = false,
  hasBox,
  leadsOn,
  isActive,
  onClick,
}: OptionProps) => (
  // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the list or its search, which name the active option
  // biome-ignore lint/a11y/useKeyWithClickEvents: they hear the keys as well
  <div
    id={id}
    role="option"
    aria-selected={isSelected || isImplied}
    aria-disabled={isDisabled}
    class={classes('tavrik-ui-select__option', isActive && 'tavrik-ui-select__option--active')}
    style={style ?? undefined}
    {...tip(hint)}
    onClick={isDisabled ? undefined : onClick}
  >
    {hasBox && (
      <span class="tavrik-ui-select__box" inert>
        <Checkbox value={isSelected} isMixed={isImplied && !isSelected} isReadOnly isDisabled={isDisabled} />
      </span>
    )}
    {icon ? <Icon name={icon} /> : left}
    <span class="tavrik-ui-select__title ui-edge" dir="auto">
      {title}
      {subTitle && <span class="tavrik-ui-select__subtitle">{subTitle}</span>}
    </span>
    {!hasBox && isSelected && <Icon name="check" />}
    {leadsOn && <Icon name="chevron-right" />}
  </div>
)
