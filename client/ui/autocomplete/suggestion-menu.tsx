import './autocomplete.css'
import { component, directive, Html, type Observable } from '#client/core'
import { iconOf } from '../icons/class-names.mjs'
import { Icon } from '../icons/icon'
import { Avatar, type Face } from '../marks/people'

export type Suggestion = {
  key: string | number
  /** Does to the text what choosing it means. */
  onSelect: () => unknown
  /** The menu stands below this place of the text, where the typed query begins. */
  characterIndexForPositioning?: number
  subtitle?: string
  subtitleHtml?: string
  /** Shows this face, unless there is an icon. */
  user?: Face
  iconClassNames?: string
} & ({ title: string; titleHtml?: never } | { title?: never; titleHtml: string })

export type MenuPosition = Partial<Record<'top' | 'bottom' | 'left' | 'transform' | 'maxHeight', string>>

interface SuggestionMenuProps {
  id: string
  suggestions$: Observable<readonly Suggestion[]>
  selected$: Observable<number>
  place$: Observable<MenuPosition>
  onChoose: (suggestion: Suggestion) => void
}

/** The focus stays in the text, which names the selected suggestion. */
export const SuggestionMenu = component<SuggestionMenuProps>(
  'tavrikUiAutocompleteMenu',
  ({ id$, suggestions$, selected$, place$, onChoose }, scope) => {
    const keepsFocus = directive((menu: HTMLElement) =>
      scope.listen(menu, 'mousedown', event => event.preventDefault()),
    )
    const showRow = (row: HTMLElement | null) => row?.scrollIntoView({ block: 'nearest' })
    return () => (
      <div
        ref={keepsFocus}
        id={id$.getValue()}
        role="listbox"
        // It belongs to a text that may stand in a dialog, and hangs outside of it.
        keep-dialogs-open-on-click
        class="tavrik-ui-autocomplete ui-menu ui-scroll"
        style={place$.getValue()}
      >
        {suggestions$.getValue().map((suggestion, index) => {
          const { key, title, titleHtml, subtitle, subtitleHtml, user, iconClassNames } = suggestion
          const icon = iconOf(iconClassNames)
          const isSelected = index === selected$.getValue()
          return (
            // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the text
            // biome-ignore lint/a11y/useKeyWithClickEvents: the text hears the keys
            <div
              key={key}
              ref={isSelected ? showRow : undefined}
              id={`${id$.getValue()}-${index}`}
              role="option"
              aria-selected={isSelected}
              class="ui-menu__item"
              title={title}
              onClick={() => onChoose(suggestion)}
            >
              {icon ? <Icon name={icon} /> : user && <Avatar {...user} size="m" isDecoration />}
              <span class="tavrik-ui-autocomplete__text">
                <span class="tavrik-one-line-ellipsis ui-truncate" dir="auto">
                  {titleHtml === undefined ? title : <Html html={titleHtml} isInline />}
                </span>
                {(subtitleHtml ?? subtitle) && (
                  <span class="tavrik-ui-autocomplete__subtitle ui-truncate" dir="auto">
                    {subtitleHtml === undefined ? subtitle : <Html html={subtitleHtml} isInline />}
                  </span>
                )}
              </span>
            </div>
          )
        })}
      </div>
    )
  },
)
