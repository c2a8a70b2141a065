/** What stands in one row of an outline: its depth lines, its dot, and its text as it is read or written. */
import type { ComponentChildren } from 'preact'
import { component, directive, Html, type Observable, peek, type Scope, tavrikIsOnMobile, text } from '#client/core'
import { Button, classes, Icon, MenuToggle } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { blockMenu } from './block-menu'
import { PaintedText } from './editor/painted-text'
import { pressText } from './editor/text-clicks'
import type { OutlineController } from './outline-controller'
import type { OutlineRow } from './rows'

interface RowProps {
  outline: OutlineController
  row$: Observable<OutlineRow>
  isPart: boolean
  highlightMultiple$: Observable<readonly string[]>
  belowTitle?: ComponentChildren
  belowBlocks?: ComponentChildren
}

export const OutlineRowContent = component<RowProps>('tavrikOutlineRow', (props, scope) => {
  const { row$ } = props
  const outline = peek(props.outline$)
  const isPart = peek(props.isPart$)
  const { writing, notes, canEdit$ } = outline
  const entries = scope.service('QuillbrookEntriesService')
  const host = directive(writing.host)

  /** The entry as it is now: a row that looks the same holds an older one. */
  const entryNow = () => {
    const { entry } = peek(row$)
    return notes.get(entry.uuid) ?? entry
  }
  const enliven = (markup: HTMLElement, life: Scope) => {
    if (markup.querySelector('[tavrik-inline-embed], a[class*="embed"]') || markup.querySelector('a'))
      scope.service('TavrikEmbedRenderService').renderHtmlContent({ element: markup, scope: life })
  }
  const renderRead = (entry: ListEntry, isTitle: boolean) => {
    const html = entries.getHtmlTitleForListEntry({
      listEntry: entry,
      showPlaceholderForUntitled: isTitle,
      renderLinks: true,
      renderMarkdown: true,
      renderLatex: true,
      highlightTerms: props.highlightMultiple$.getValue() ?? [],
    })
    return <Html class="tavrik-outline-view__row__text tavrik-rich-text" html={html} enliven={enliven} />
  }
  const renderText = ({ entry, isWritten, type }: OutlineRow) =>
    isWritten ? (
      <div class="tavrik-outline-view__writing">
        <PaintedText writing$={writing.writing$} />
        <div class="tavrik-outline__place" ref={host} />
      </div>
    ) : (
      renderRead(entry, type === 'title')
    )
  const renderNumber = ({ number }: OutlineRow) =>
    number ? <span class="tavrik-outline-view__number">{number}</span> : null
  const onTextPressed = (event: MouseEvent) => pressText(scope, outline, entryNow(), event)
  const startByKey = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || event.key !== 'Enter') return
    event.preventDefault()
    outline.startInlineEditForBlock({ listEntryUuid: entryNow().uuid })
  }

  const renderTitle = (row: OutlineRow) => {
    const isBlock = (row.entry[notes.keys.parents] ?? []).length > 0
    return (
      <div class="tavrik-outline-view__head">
        <h1
          class={classes(
            'tavrik-outline-view__title',
            isBlock && 'tavrik-outline-view__title--block',
            row.number && 'tavrik-outline-view__title--numbered',
          )}
          dir="auto"
          tabIndex={canEdit$.getValue() && !row.isWritten ? 0 : undefined}
          onClick={onTextPressed}
          onKeyDown={row.isWritten ? undefined : startByKey}
        >
          {renderNumber(row)}
          {renderText(row)}
        </h1>
        {props.belowTitle$.getValue()}
      </div>
    )
  }
  const renderEnd = () => {
    const isEmpty = outline.rows$.getValue().length <= 2
    return (
      <div class="tavrik-outline-view__below">
        {canEdit$.getValue() && (
          <button
            type="button"
            class="tavrik-outline-view__more"
            aria-label={text('OUTLINE.NEW_BLOCK')}
            onClick={outline.writeAtEnd}
          >
            {isEmpty && text('OUTLINE.EMPTY')}
          </button>
        )}
        {!canEdit$.getValue() && isEmpty && <p class="ui-muted">{text('OUTLINE.EMPTY_FOR_READERS')}</p>}
        {props.belowBlocks$.getValue()}
      </div>
    )
  }
  const renderBlock = (row: OutlineRow) => {
    const { entry, level, hasChildren, isCollapsed } = row
    const { uuid } = entry
    const lines = Array.from({ length: level - 1 }, (_, index) => index + 1)
    return (
      <>
        {lines.map(line => (
          // biome-ignore lint/a11y/noStaticElementInteractions: the arrows of the blocks do the same
          // biome-ignore lint/a11y/useKeyWithClickEvents: by keys, too
          <span
            key={line}
            class="tavrik-outline-view__subentries-depth-indicator__line"
            onClick={() => {
              const parent = outline.findAncestorAtLevel(entryNow(), line)
              if (parent) outline.collapseChildrenForListEntry(parent.uuid)
            }}
          />
        ))}
        <div class="tavrik-outline-view__body">
          {hasChildren && (
            <button
              type="button"
              class="tavrik-outline-view__toggle"
              aria-label={text(isCollapsed ? 'OUTLINE.OPEN_CHILDREN' : 'OUTLINE.CLOSE_CHILDREN')}
              aria-expanded={!isCollapsed}
              onClick={() => outline.toggleCollapsed(uuid)}
            >
              <Icon name="chevron-right" />
            </button>
          )}
          <button
            type="button"
            class="tavrik-outline-view__dot"
            aria-label={text('OUTLINE.OPEN_BLOCK')}
            title={outline.tooltipOf(entryNow())}
            onClick={event => outline.openListEntry(entryNow(), event)}
          />
          {renderNumber(row)}
          {/* biome-ignore lint/a11y/noStaticElementInteractions: it becomes a field */}
          <div
            class="tavrik-outline-view__text"
            dir="auto"
            tabIndex={canEdit$.getValue() && !row.isWritten ? 0 : undefined}
            onClick={onTextPressed}
            onKeyDown={row.isWritten ? undefined : startByKey}
          >
            {renderText(row)}
          </div>
          {!tavrikIsOnMobile && !isPart && (
            <MenuToggle items={() => blockMenu(scope, outline, entryNow())}>
              <Button
                kind="quiet"
                size="s"
                icon="dots"
                class="tavrik-outline-view__menu"
                label={text('OUTLINE.BLOCK_MENU')}
              />
            </MenuToggle>
          )}
        </div>
      </>
    )
  }

  return () => {
    const row = row$.getValue()
    if (row.type === 'end') return renderEnd()
    return row.type === 'title' ? renderTitle(row) : renderBlock(row)
  }
})
