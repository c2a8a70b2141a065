import './select.css'
import type { CSSProperties, JSX } from 'preact'
import { component, directive, EventKeyCodes, isSomeKindOfInput, ObservableValue, peek, text } from '#client/core'
import { Checkbox } from '../controls/box'
import { iconOf } from '../icons/class-names.mjs'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { Input } from '../input/input'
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
  emptyText?: string
  /** Stands above the options, for choosing none of them. */
  none?: string
  hasCreateIcon?: boolean
  isSelected: (option: T | null) => boolean
  /** Counts as selected because of others that are. */
  isImplied?: (option: T) => boolean
  styleOf?: (option: T, isSearching: boolean) => CSSProperties | null
  /** By the key Enter people mean this one and no other. */
  onPress: (option: T | null, isByEnter: boolean) => void
  onCreate: () => void
}

interface Entry {
  id: string
  title: string
  subTitle?: string | null
  icon?: IconName
  style?: CSSProperties | null
  isDisabled?: boolean
  isSelected?: boolean
  isImplied?: boolean
  press: (isByEnter: boolean) => void
}
interface Group {
  title?: string | null
  entries: readonly Entry[]
}

/** Up to so many are taken in at a glance: their search shows only once somebody types. */
const glance = 7
let count = 0

/** Options in their groups. Typing searches them, arrows and Enter choose, wherever in it the focus is. */
export const OptionList = component<OptionListProps<unknown>>('tavrikUiOptionList', (props, scope) => {
  const { options$, label$, isMultiple$, hasSearch$, emptyText$, none$, isSelected, isImplied, styleOf, onPress, onCreate } = props
  const choices = peek(props.choices$)
  const { keyOf, titleOf, matchesQuery, groupsOf } = readerOf(choices)
  const listId = `tavrik-ui-select-${++count}`
  const query$ = ObservableValue('')
  /** Where the arrows have led to. */
  const reached$ = ObservableValue<string | undefined>(undefined)

  const entryOf = (option: unknown): Entry => ({
    id: `${listId}-${keyOf(option)}`,
    title: titleOf(option),
    subTitle: choices.getSubTitleForOption?.(option),
    icon: iconOf(choices.getIconClassNamesForOption?.(option)),
    style: styleOf(option, query$.getValue() !== ''),
    isDisabled: choices.isOptionDisabled?.(option),
    isSelected: isSelected(option),
    isImplied: isImplied(option),
    press: isByEnter => onPress(option, isByEnter),
  })
  const groups$ = scope.ComputedObservableValue((): readonly Group[] => {
    const query = query$.getValue()
    const none = none$.getValue()
    const found = groupsOf(options$.getValue().filter(matchesQuery(query)))
    const groups: Group[] = found.map(([key, options]) => ({ title: choices.getTitleForGroup?.(key), entries: options.map(entryOf) }))
    if (none && !query)
      groups.unshift({ entries: [{ id: `${listId}--none`, title: none, isSelected: isSelected(null), press: byEnter => onPress(null, byEnter) }] })
    return groups
  })
  const creation = (): Entry => ({
    id: `${listId}--create`,
    title: choices.createOptionButtonTranslateId ? text(choices.createOptionButtonTranslateId) : (choices.createButtonText ?? text('BUTTONS.CREATE')),
    icon: props.hasCreateIcon$.getValue() === false ? undefined : 'plus',
    press: onCreate,
  })
  const getEntries = () =>
    [...groups$.getValue().flatMap(({ entries }) => entries), ...(choices.createOption ? [creation()] : [])].filter(entry => !entry.isDisabled)
  const getActive = (): Entry | undefined => {
    const entries = getEntries()
    return entries.find(({ id }) => id === reached$.getValue()) ?? (query$.getValue() ? entries[0] : entries.find(entry => entry.isSelected))
  }

  const show = () => document.getElementById(peek(reached$) ?? getActive()?.id ?? '')?.scrollIntoView({ block: 'nearest' })
  const opens = directive(() => scope.after(0, show))
  const move = (by: 1 | -1) => {
    const entries = getEntries()
    const present = entries.findIndex(({ id }) => id === getActive()?.id)
    reached$.setValue(entries.at(present < 0 && by < 0 ? -1 : (present + by) % entries.length)?.id)
    scope.after(0, show)
  }
  const hear = (event: KeyboardEvent) => {
    const isEnter = event.keyCode === EventKeyCodes.Enter && !event.ctrlKey && !event.metaKey
    const isPress = isEnter || (event.key === ' ' && !isSomeKindOfInput(event.target as HTMLElement))
    const active = getActive()
    if (event.isComposing) return
    if (event.key === 'ArrowDown') move(1)
    else if (event.key === 'ArrowUp') move(-1)
    else if (isPress && active) active.press(isEnter)
    else return
    event.preventDefault()
  }

  const hears = directive((list: HTMLElement) => scope.listen(list, 'keydown', hear))

  const draw = (entry: Entry) => (
    <Option key={entry.id} {...entry} hasBox={isMultiple$.getValue() && !entry.id.endsWith('--create')} isActive={entry.id === getActive()?.id} />
  )
  const drawSearch = () => (
    <div class={classes('tavrik-ui-select__search', !query$.getValue() && options$.getValue().length <= glance && 'tavrik-ui-select__search--unused')}>
      <Input
        value$={query$}
        onChange={() => reached$.setValue(undefined)}
        icon="search"
        placeholder={text('GLOBAL_SEARCH.SEARCH')}
        label={label$.getValue() || text('GLOBAL_SEARCH.SEARCH')}
        clearable
        resetOnEsc
        autofocus
        attributes={{
          role: 'combobox',
          'aria-expanded': true,
          'aria-controls': listId,
          'aria-activedescendant': getActive()?.id,
          autocomplete: 'off',
          spellcheck: false,
        }}
      />
    </div>
  )
  return () => {
    const groups = groups$.getValue()
    const hasSearch = hasSearch$.getValue()
    return (
      <div class="tavrik-ui-select" ref={hears}>
        {hasSearch && drawSearch()}
        <ScrollPane axis="y" class="tavrik-ui-select__options">
          <div
            ref={opens}
            id={listId}
            role="listbox"
            aria-label={label$.getValue()}
            aria-multiselectable={isMultiple$.getValue()}
            tabIndex={hasSearch ? -1 : 0}
            autofocus={!hasSearch}
            aria-activedescendant={getActive()?.id}
          >
            {groups.map(({ title, entries }, index) => (
              // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place among options
              <div key={title ?? index} class="tavrik-ui-select__group" role="group" aria-label={title ?? undefined}>
                {title && <div class="tavrik-ui-select__heading">{title}</div>}
                {entries.map(draw)}
              </div>
            ))}
            {!groups.length && <p class="tavrik-ui-select__empty">{query$.getValue() ? text('UI.NOTHING_FOUND.TITLE') : emptyText$.getValue()}</p>}
            {choices.createOption && <div class="tavrik-ui-select__group">{draw(creation())}</div>}
          </div>
        </ScrollPane>
      </div>
    )
  }
}) as unknown as <T>(props: OptionListProps<T>) => JSX.Element

interface OptionProps extends Entry {
  hasBox?: boolean
  isActive: boolean
}

const Option = ({ id, title, subTitle, icon, style, isDisabled, isSelected = false, isImplied = false, press, hasBox, isActive }: OptionProps) => (
  // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the list or its search, which name the active option
  // biome-ignore lint/a11y/useKeyWithClickEvents: they hear the keys as well
  <div
    id={id}
    role="option"
    aria-selected={isSelected || isImplied}
    aria-disabled={isDisabled}
    class={classes('tavrik-ui-select__option', isActive && 'tavrik-ui-select__option--active')}
    style={style ?? undefined}
    onClick={isDisabled ? undefined : () => press(false)}
  >
    {hasBox && (
      <span class="tavrik-ui-select__box" inert>
        <Checkbox value={isSelected} isMixed={isImplied && !isSelected} isReadOnly isDisabled={isDisabled} />
      </span>
    )}
    {icon && <Icon name={icon} />}
    <span class="tavrik-ui-select__title ui-edge" dir="auto">
      {title}
      {subTitle && <span class="tavrik-ui-select__subtitle">{subTitle}</span>}
    </span>
    {!hasBox && isSelected && <Icon name="check" />}
  </div>
)
