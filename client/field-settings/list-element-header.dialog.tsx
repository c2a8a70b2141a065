/*
 * Draws the menu of a column from the live state of its field, so a change in the store reaches
 * the name, the icon and the commands while the menu is open. Filter terms are edited through
 * openFieldFilter, which passes them on to the list's own filter, whereas the name is saved when
 * the input loses focus. Pressing an entry closes the menu first, unless the entry asks for it to
 * stay open.
 */
import './list-element-header.css'
import { fieldViewOf } from '#client/controls'
import { TermModus, TermValue } from '#client/controls/filter'
import { carryOut, ObservableValue, peek, text } from '#client/core'
import { defineDialog, Input, iconOf, MenuEntries, type MenuItem, type MenuItems } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { type FieldCommandName, offerFieldCommands } from './field-commands'
import { openFieldFilter } from './field-filter'

interface ElementHeaderInput {
  list: List
  listElement: ListElement
  /** What the view itself does with its columns. */
  moreItems?: () => MenuItems
}

/**
 * Archive is not among these, because items() fetches it apart to put it last and mark it as
 * dangerous.
 */
const commands: readonly FieldCommandName[] = ['setValues', 'groupBoard', 'setReminder']

/** The menu of a column: the name of its field, what the list is filtered by in it, and what can be done with it. */
export const ListElementHeaderDialog = defineDialog<ElementHeaderInput>(
  'ListElementHeaderDialog',
  {
    mode: 'dropdown',
    showHeader: false,
    showDropdownArrow: false,
    isForm: false,
    maxHeightInDropdownMode: null,
    title: () => text('FIELD_MENU.TITLE'),
  },
  (props, scope, $dialog) => {
    const { moreItems } = props
    const list = peek(props.list$)
    const given = peek(props.listElement$)
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const element$ = ObservableValue(given)
    const name$ = ObservableValue(given.name)
    const accessor = store.element({ listId: list.id, uuid: given.uuid })
    scope.own(
      store.elements({ listId: list.id }).subscribe(({ elementsMap }) => {
        const element = elementsMap[given.uuid]
        // A field that is no longer in the map keeps its last known state here.
        if (!element) return
        // The input follows the store only while it still shows the last known name. If 'Stage'
        // becomes 'Phase' elsewhere, an untouched input turns to 'Phase', but one in which 'Sta'
        // is being typed stays. The check has to come before element$ is set, or it would compare
        // with the new name.
        if (peek(name$) === peek(element$).name) name$.setValue(element.name)
        element$.setValue(element)
      }),
    )
    const filter = openFieldFilter(scope, list, given)

    /** An empty name is no name: the old one comes back. */
    function rename(): void {
      const name = peek(name$).trim()
      // Spaces around the name don't count: ' Stage ' for 'Stage' saves nothing and is put back as
      // 'Stage'. If saving fails, the name that the field has by then comes back.
      if (name && name !== peek(element$).name)
        store.dispatch(accessor.update({ name })).catch(() => name$.setValue(peek(element$).name))
      else name$.setValue(peek(element$).name)
    }

    function items(): MenuItems {
      const element = element$.getValue()
      const place = { scope, list, element }
      const toItem = ({ icon, title, reason, run }: ReturnType<typeof offerFieldCommands>[number]): MenuItem => ({
        icon,
        title,
        subtitle: reason,
        isDisabled: Boolean(reason),
        onPress: () => carryOut(run()),
      })
      const [archive] = offerFieldCommands(place, ['archive'])
      // An entry whose condition fails leaves false or undefined in its place. Commands with a
      // reason are dropped here rather than shown as disabled, archive included.
      return [
        hasPermissionsInResource({ listId: list.id, permissions: ['updateListElements'] }) && {
          title: text('ELEMENT_SETTINGS.PROPERTIES'),
          icon: 'settings',
          onPress: () => void dialogs.show('ElementSettingsDialog', { list, listElement: element }),
        },
        ...offerFieldCommands(place, commands)
          .filter(({ reason }) => !reason)
          .map(toItem),
        'line',
        ...(moreItems() ?? []),
        'line',
        archive && !archive.reason && { ...toItem(archive), isDanger: true },
      ]
    }
    const press = ({ staysOpen, onPress }: MenuItem) => {
      if (!staysOpen) void $dialog.cancel()
      onPress?.()
    }

    return () => {
      const element = element$.getValue()
      // Without this permission the name can still be read, but its input is disabled. The same
      // permission decides on the entry for the properties.
      const canRename = hasPermissionsInResource({ listId: list.id, permissions: ['updateListElements'] })
      return (
        <div class="tavrik-ui-menu tavrik-field-menu">
          <div class="tavrik-field-menu__name">
            <Input
              label={text('PLACES.NAME')}
              icon={iconOf(fieldViewOf(element).iconClassNames)}
              value$={name$}
              isDisabled={!canRename}
              autofocus={{ onDesktop: false, selectText: true }}
              blurOnEnter
              onBlur={rename}
            />
          </div>
          <hr />
          <div class="tavrik-field-menu__filter">
            <p>{text('FIELD_MENU.FILTER')}</p>
            {filter.termTree.terms.map(term => (
              <div key={term.id} class="tavrik-field-menu__term">
                <TermModus filter={filter} term={term} />
                <TermValue filter={filter} term={term} canWait />
              </div>
            ))}
          </div>
          <hr />
          <div class="tavrik-ui-menu__items" role="menu">
            <MenuEntries items={items()} onPress={press} />
          </div>
        </div>
      )
    }
  },
)

/**
 * Merges the dialog into the shared interface, so that its name and input are known to the types
 * wherever dialogs are opened by name.
 */
declare module '#client/ui' {
  interface Dialogs {
    ListElementHeaderDialog: typeof ListElementHeaderDialog
  }
}
