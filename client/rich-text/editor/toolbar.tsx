import { component, directive, type TextKey, text } from '#client/core'
import { Button, type IconName, MenuDialog, type MenuItems, movesAmong } from '#client/ui'
import type { Format, TableChange, TextEngine } from './engine'

/** What opens a dialog before it changes the text. */
export type Insertion = 'link' | 'entry' | 'image' | 'table' | 'formula' | 'emoji'
export interface ToolbarProps {
  engine: TextEngine | undefined
  /** Plain text has words only. */
  isPlain: boolean
  insertions: readonly Insertion[]
  onInsert: (insertion: Insertion, button: Element | null) => void
  /** Of the types that the text can have; none where it can't change. */
  typeItems: () => MenuItems
  onEnlarge?: () => void
  canEnlarge: boolean
  isNarrow: boolean
}

interface Tool {
  icon: IconName
  label: TextKey
  keys?: string
}
const formatTools: Readonly<Record<Format, Tool>> = {
  heading1: { icon: 'h-1', label: 'RICH_TEXT_EDITOR.HEADING_1' },
  heading2: { icon: 'h-2', label: 'RICH_TEXT_EDITOR.HEADING_2' },
  heading3: { icon: 'h-3', label: 'RICH_TEXT_EDITOR.HEADING_3' },
  bold: { icon: 'bold', label: 'RICH_TEXT_EDITOR.BOLD', keys: 'B' },
  italic: { icon: 'italic', label: 'RICH_TEXT_EDITOR.ITALIC', keys: 'I' },
  strike: { icon: 'strikethrough', label: 'RICH_TEXT_EDITOR.STRIKETHROUGH' },
  highlight: { icon: 'highlight', label: 'RICH_TEXT_EDITOR.HIGHLIGHT' },
  bulletList: { icon: 'list', label: 'RICH_TEXT_EDITOR.BULLET_LIST' },
  orderedList: { icon: 'list-numbers', label: 'RICH_TEXT_EDITOR.NUMBERED_LIST' },
  quote: { icon: 'quote', label: 'RICH_TEXT_EDITOR.QUOTE' },
  code: { icon: 'code', label: 'RICH_TEXT_EDITOR.CODE', keys: 'E' },
  codeBlock: { icon: 'source-code', label: 'RICH_TEXT_EDITOR.CODE_BLOCK' },
  divider: { icon: 'separator', label: 'RICH_TEXT_EDITOR.DIVIDER' },
}
const insertionTools: Readonly<Record<Insertion, Tool>> = {
  link: { icon: 'link', label: 'RICH_TEXT_EDITOR.ADD_LINK.HEADING', keys: 'K' },
  image: { icon: 'photo', label: 'RICH_TEXT_EDITOR.ADD_IMAGE.HEADING' },
  entry: { icon: 'link-plus', label: 'RICH_TEXT_EDITOR.ADD_TAVRIK.HEADING' },
  table: { icon: 'table', label: 'RICH_TEXT_EDITOR.TABLE' },
  formula: { icon: 'math-function', label: 'RICH_TEXT_EDITOR.FORMULA' },
  emoji: { icon: 'mood-smile', label: 'RICH_TEXT_EDITOR.EMOJI' },
}

const tableTools: Readonly<Record<TableChange, Tool>> = {
  addRowBefore: { icon: 'row-insert-top', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.ROW_ABOVE' },
  addRowAfter: { icon: 'row-insert-bottom', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.ROW_BELOW' },
  addColumnBefore: { icon: 'column-insert-left', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.COLUMN_LEFT' },
  addColumnAfter: { icon: 'column-insert-right', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.COLUMN_RIGHT' },
  deleteRow: { icon: 'row-remove', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.DELETE_ROW' },
  deleteColumn: { icon: 'column-remove', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.DELETE_COLUMN' },
  deleteTable: { icon: 'table-off', label: 'RICH_TEXT_EDITOR.TABLE_TOOLS.DELETE_TABLE' },
}

/** With room for all, and on phones or beside a list. What does not stand in the bar is in its menu. */
const wideBar: readonly (readonly Format[])[] = [
  ['heading1', 'heading2'],
  ['bold', 'italic', 'strike', 'highlight'],
  ['bulletList', 'orderedList'],
]
const narrowBar: typeof wideBar = [['bold', 'italic', 'bulletList']]

const ctrl = /Mac|iP(hone|ad)/.test(navigator.platform) ? '⌘' : 'Ctrl '
const withKeys = (keys: string | undefined) => keys && ctrl + keys

/** A press leaves the caret where it is. */
const keepFocus = (event: Event): void => event.preventDefault()

export const Toolbar = component<ToolbarProps>('tavrikRichTextToolbar', (props, scope) => {
  const { engine$, isPlain$, insertions$, onInsert, typeItems, onEnlarge, canEnlarge$, isNarrow$ } = props
  const dialogs = scope.service('TavrikUiDialogService')

  const groups = () => (isNarrow$.getValue() ? narrowBar : wideBar)
  const isInBar = (insertion: Insertion) => insertion === 'link' || (insertion === 'image' && !isNarrow$.getValue())

  const moreItems = (): MenuItems => {
    const engine = engine$.getValue()
    const formats = isPlain$.getValue()
      ? []
      : (Object.keys(formatTools) as Format[]).filter(format => !groups().flat().includes(format))
    const inMenu = insertions$.getValue().filter(insertion => !isInBar(insertion))
    const inTable = engine?.getTableChanges() ?? []
    return [
      ...inTable.map(change => {
        const { icon, label } = tableTools[change]
        return { title: text(label), icon, onPress: () => engine?.changeTable(change) }
      }),
      'line',
      ...formats.map(format => {
        const { icon, label, keys } = formatTools[format]
        return {
          title: text(label),
          icon,
          keys: withKeys(keys),
          isSelected: engine?.active$.getValue().has(format),
          onPress: () => engine?.toggle(format),
        }
      }),
      'line',
      ...inMenu.map(insertion => {
        const { icon, label } = insertionTools[insertion]
        return { title: text(label), icon, onPress: () => onInsert(insertion, moreButton) }
      }),
      'line',
      ...typeItems(),
    ]
  }
  /** What the menu leads to opens where the menu was. */
  let moreButton: Element | null = null
  const openMore = ({ currentTarget }: MouseEvent) => {
    moreButton = currentTarget as Element
    void dialogs.show(
      MenuDialog,
      { items: moreItems },
      { toggleElement: moreButton, preferredDropdownPositionY: 'top' },
    )
  }

  const formatButton = (format: Format) => {
    const { icon, label, keys } = formatTools[format]
    const engine = engine$.getValue()
    return (
      <Button
        key={format}
        kind="quiet"
        icon={icon}
        label={text(label)}
        keys={withKeys(keys)}
        aria-pressed={engine?.active$.getValue().has(format) ?? false}
        onPress={() => engine?.toggle(format)}
      />
    )
  }
  const insertButton = (insertion: Insertion) => {
    const { icon, label, keys } = insertionTools[insertion]
    const insert = ({ currentTarget }: MouseEvent) => onInsert(insertion, currentTarget as Element)
    return (
      <Button key={insertion} kind="quiet" icon={icon} label={text(label)} keys={withKeys(keys)} onPress={insert} />
    )
  }

  const moves = directive(movesAmong(scope, 'button'))
  return () => (
    <div
      ref={moves}
      class="ui-toolbar"
      role="toolbar"
      aria-label={text('RICH_TEXT_EDITOR.TOOLS')}
      onMouseDown={keepFocus}
    >
      {!isPlain$.getValue() &&
        groups().map(formats => <div class="ui-toolbar__group">{formats.map(formatButton)}</div>)}
      <div class="ui-toolbar__group">
        {insertions$.getValue().filter(isInBar).map(insertButton)}
        <Button
          kind="quiet"
          icon="dots"
          label={text('RICH_TEXT_EDITOR.MORE')}
          aria-haspopup="menu"
          onPress={openMore}
        />
        {canEnlarge$.getValue() && (
          <Button
            kind="quiet"
            icon="arrows-diagonal"
            label={text('RICH_TEXT_EDITOR.ENLARGE')}
            onPress={() => onEnlarge()}
          />
        )}
      </div>
    </div>
  )
})
