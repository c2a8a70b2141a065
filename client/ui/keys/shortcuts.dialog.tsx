import './shortcuts-dialog.css'
import { component, ObservableValue, text } from '#client/core'
import { defineDialog } from '../dialog/dialog'
import { DialogContent, DialogHeader } from '../dialog/page-parts'
import { SearchField } from '../input/input'
import { NothingFound } from '../load/empty'
import { Key } from '../marks/count'
import { ListRow } from '../rows/list-row'
import { List, ListSection } from '../rows/list-section'
import { getReadableKeysFromVariant } from './match'
import { isScopeInUse } from './scopes-in-use'
import { findWords, hasWords } from './search-words'
import type { Shortcut, ShortcutScope, ShortcutScopeName, Variant } from './shortcuts'

/** All shortcuts there are on this device, but for views that this build lacks, to look up by what they do or by their keys. */
export const ShortcutsDialog = defineDialog(
  'ShortcutsDialog',
  { isForm: false, dialogClassNames: ['tavrik-ui-dialog--full-height', 'tavrik-shortcuts'] },
  (_, scope) => {
    const { shortcutsByView } = scope.service('ShortcutService')
    const search$ = ObservableValue('')
    const scopes = Object.entries(shortcutsByView)
      .filter(([name]) => isScopeInUse(name as ShortcutScopeName))
      .map(([, each]) => ({
        ...each,
        shortcuts: each.shortcuts.filter(({ variants }) => variants.length),
        isOpen$: ObservableValue(true),
      }))

    const keysOf = (variant: Variant) => getReadableKeysFromVariant(variant).join(' ')
    /** Without a search, or when its title fits, a section stays whole. */
    const found = ({ descriptionTranslationId, shortcuts }: ShortcutScope, search: string): readonly Shortcut[] => {
      if (!search.trim() || hasWords(search, text(descriptionTranslationId))) return shortcuts
      return shortcuts.filter(
        shortcut =>
          hasWords(search, text(shortcut.descriptionTranslationId)) ||
          shortcut.variants.some(variant => hasWords(search, keysOf(variant))),
      )
    }

    return () => {
      const search = search$.getValue()
      const sections = scopes
        .map(each => ({ ...each, shortcuts: found(each, search) }))
        .filter(({ shortcuts }) => shortcuts.length)
      return (
        <>
          <DialogHeader title={text('USER_NAVIGATION_DROPDOWN.HELP.SHORTCUTS')} />
          <div class="tavrik-shortcuts__search">
            <SearchField value$={search$} placeholder={text('UI.SHORTCUTS.SEARCH')} autofocus />
          </div>
          <DialogContent>
            {!sections.length && (
              <NothingFound
                text={text('UI.SHORTCUTS.NOTHING_FOUND')}
                search={search$.getValue()}
                onClear={() => search$.setValue('')}
              />
            )}
            <List>
              {sections.map(({ descriptionTranslationId, shortcuts, isOpen$ }) => (
                <ListSection
                  key={descriptionTranslationId}
                  header={<Found search={search} in={text(descriptionTranslationId)} />}
                  isOpen$={isOpen$}
                >
                  {shortcuts.map(shortcut => (
                    <ListRow
                      key={shortcut.descriptionTranslationId}
                      title={<Found search={search} in={text(shortcut.descriptionTranslationId)} />}
                      right={<KeysOf shortcut={shortcut} />}
                    />
                  ))}
                </ListSection>
              ))}
            </List>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ShortcutsDialog: typeof ShortcutsDialog
  }
}

/** As they are printed on keyboards. */
const symbols: Record<string, string> = {
  UpArrow: '↑',
  DownArrow: '↓',
  LeftArrow: '←',
  RightArrow: '→',
  Tabulator: 'Tab',
  ESC: 'Esc',
  Cmd: '⌘',
}
const KeysOf = ({ shortcut: { variants } }: { shortcut: Shortcut }) => {
  const all = variants.map(variant => getReadableKeysFromVariant(variant).map(name => symbols[name] ?? name))
  return (
    <span class="tavrik-shortcuts__keys">
      {all.map(names => (
        <Key key={names.join()}>{names.join(' ')}</Key>
      ))}
    </span>
  )
}

const Found = component<{ search: string; in: string }>('tavrikShortcutFound', ({ search$, in$ }) => () => (
  <>
    {findWords(search$.getValue(), in$.getValue()).map(({ string, matches }) =>
      matches ? <mark>{string}</mark> : string,
    )}
  </>
))
