/**
 * What can be done with a field as a whole, for its settings, the menu of its column and the list of all fields.
 * One table: each command says whether a field of this type has it, and why it can't be used just now.
 */
import { allIdOf, type Scope, type TextKey, text } from '#client/core'
import { showChangeForAllToast } from '#client/lists'
import { describeError } from '#client/shell'
import { type IconName, isConfirmed } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { reasonToKeepElement } from '#shared/elements/reason-to-keep'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import { viewTypes } from '#shared/views/view-types'
import { confirmArchiving } from './confirm-archiving'
import { findConversionTargets } from './element-types'

export type TypedWords = Pick<ListElement, 'name' | 'description'>

export interface FieldPlace {
  scope: Scope
  list: List
  element: ListElement
  /** Further dialogs become pages of the one with this key. */
  containerKey?: string
  /** What somebody has just called the field, and not saved yet. */
  readTyped?(): TypedWords
}

/**
 * offerFieldCommands puts the questions in a fixed order: the permission in `needs`, then `fits`,
 * then `reason`. A no to one of the first two leaves the command out, while a reason leaves it in
 * the answer, with the words to show.
 */
interface FieldCommand {
  icon: IconName
  title: TextKey
  needs: Permission
  /** Otherwise the command is not there at all. */
  fits(place: FieldPlace): boolean
  /** It is there, and says why it can't be used. */
  reason?(place: FieldPlace): string | undefined
  run(place: FieldPlace): Promise<unknown>
}

const isStatic = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory].isStatic
const actionsOf = ({ scope, element: { listId, uuid } }: FieldPlace) =>
  scope.service('TavrikStore').element({ listId, uuid })
/**
 * With no list open the left side is undefined, which equals no id, so the answer is false.
 */
const isOpen = ({ scope, list }: FieldPlace) => scope.service('CollectionService').getList()?.id === list.id

/**
 * The keys are the answers of reasonToKeepElement, which archive looks up here. A new answer there
 * needs its text in this table.
 */
const reasonsToKeep = {
  primary: 'DETAILS_VIEW.CANNOT_DELETE_PRIMARY_ELEMENT',
  static: 'DETAILS_VIEW.CANNOT_DELETE_STATIC_ELEMENT',
  stage: 'DETAILS_VIEW.CANNOT_DELETE_TASK_CATEGORY_ELEMENT',
} as const satisfies Record<string, TextKey>

/**
 * `satisfies` checks each command but keeps the keys as literal names, from which FieldCommandName
 * is made. A command added here can be named by callers at once, but shows up only where a place
 * asks for it.
 */
export const fieldCommands = {
  setValues: {
    icon: 'pencil',
    title: 'FIELD_COMMANDS.SET_VALUES',
    needs: 'updateListEntries',
    // It acts on the entries that are on the screen.
    fits: isOpen,
    reason: ({ scope, element }) =>
      scope.service('BulkOperationService').doesElementSupportBulkOperations({ element })
        ? undefined
        : text('TABLE_VIEW.HEADER_CELL.BULK_ACTION_DISABLED'),
    run: ({ scope, list, element }) => {
      const collection = scope.service('CollectionService')
      // The field is the only one on offer in the dialog and is chosen already. Filter and count
      // are read from the collection when the command runs, not when the menu was drawn.
      return scope.service('BulkOperationService').openModalAndSetValues({
        list,
        filter: collection.getSelectableFilter({ listId: list.id }),
        listEntriesFilteredTotal: collection.countSelectableEntries(),
        availableListElementsInDialog: [element],
        selectedListElementInDialog: element,
      })
    },
  },

  groupBoard: {
    icon: 'layout-kanban',
    title: 'FIELD_COMMANDS.GROUP_BOARD',
    needs: 'updateListViews',
    // Two things must hold: the field's type is one of these two, and the board is among the view
    // modes that are supported here.
    fits: ({ scope, element }) =>
      ['Categories', 'Persons'].includes(typeNameOf(element)) &&
      scope
        .service('getTranslatedListViewModes')()
        .some(({ type, isSupported }) => type === viewTypes.KANBAN && isSupported),
    async run({ scope, list, element }) {
      const store = scope.service('TavrikStore')
      const view = await store
        .listViews({ listId: list.id })
        .loadPreferred({ viewType: viewTypes.KANBAN, autoCreatePreferredViewType: true })
      // Without a connection no board can be made, and another view answers: its settings are not those of a board.
      if (view.type !== viewTypes.KANBAN) {
        const message = describeError(new TavrikError('NOT_AVAILABLE_OFFLINE'))
        scope.service('ToastService').error(text('FIELD_COMMANDS.GROUP_BOARD'), { message })
        return
      }
      // The old grouping is read before the update, because it decides below whether anything has
      // changed for others. A missing sortByX counts as null.
      const { sortByX = null } = view.settings as { sortByX?: string | null }
      // The other settings are carried over, and only the two groupings are replaced. A board with
      // sortByX 's1', given a field with shortId 'w1', ends with sortByX 'w1' and sortByY null, so
      // no second grouping is left from before.
      const grouped = { ...view.settings, sortByX: element.shortId, sortByY: null }
      const { update } = store.listView({ listId: list.id, uuid: view.uuid })
      // The promise is kept in a variable because the toast needs it as well. If saving fails, the
      // await below throws, and neither the toast nor the move to the board follows.
      const saved = store.dispatch(update({ settings: grouped, changedSettings: ['sortByX', 'sortByY'] }))
      await saved
      // A private board concerns nobody else, and a public one that was grouped by this field
      // already looks the same as before: neither gets a toast. The board is opened in both cases.
      if (view.isPublic && sortByX !== element.shortId) {
        const title = text('FIELD_COMMANDS.BOARD_GROUPED_FOR_ALL', { view: view.name, field: element.name })
        showChangeForAllToast(scope, title, saved)
      }
      await scope
        .service('TavrikUrlService')
        .goToViewState({ listShortId: allIdOf(list), viewShortId: allIdOf(view) } as never)
    },
  },

  setReminder: {
    icon: 'bell',
    title: 'FIELD_COMMANDS.SET_REMINDER',
    needs: 'getListEntries',
    fits: ({ element }) => typeNameOf(element) === 'Date',
    run({ scope, list, element }) {
      const templates = scope.service('ReminderTemplateService')
      // Whether a template is found decides between changing it and adding one, so a second run
      // for the same field opens the existing reminder.
      const reminderTemplate = templates.getReminderTemplate({ listId: list.id, elementId: element.id })
      return templates.openReminderTemplateModal({
        mode: reminderTemplate ? 'change' : 'add',
        listElement: element,
        listId: list.id,
        reminderTemplate,
      })
    },
  },

  duplicate: {
    icon: 'copy',
    title: 'FIELD_COMMANDS.DUPLICATE',
    needs: 'createListElements',
    fits: ({ element }) => !isStatic(element) && typeNameOf(element) !== 'Formula',
    // A singleton type still shows the command, but with this reason, since a list has at most one
    // such field.
    reason: ({ element }) =>
      elementcategoriesById[element.elementcategory].singleton ? text('FIELD_COMMANDS.ONLY_ONE') : undefined,
    run: ({ scope, element, containerKey }) =>
      scope.service('TavrikUiDialogService').show('CopyElementDialog', { element }, { containerKey, size: 'medium' }),
  },

  convert: {
    icon: 'transform',
    title: 'FIELD_COMMANDS.CONVERT',
    needs: 'createListElements',
    // Fields with a formula and types without an available migration get an empty list from
    // findConversionTargets, so the command is missing for them.
    fits: ({ element }) => findConversionTargets(element).length > 0,
    // readTyped is called at the press, so the dialog gets the name and description as they stand
    // then, saved or not. Without readTyped, `typed` is undefined.
    run: ({ scope, list, element, containerKey, readTyped }) =>
      scope
        .service('TavrikUiDialogService')
        .show('MigrateElementDialog', { list, element, typed: readTyped?.() }, { containerKey, size: 'medium' }),
  },

  archive: {
    icon: 'archive',
    title: 'FIELD_COMMANDS.ARCHIVE',
    needs: 'deprecateListElements',
    // Fits every field on purpose of `reason`: a field that has to stay can then be shown with an
    // explanation.
    fits: () => true,
    reason({ list, element }) {
      const reason = reasonToKeepElement({ list, element })
      return reason && text(reasonsToKeep[reason])
    },
    async run(place) {
      if (await isConfirmed(confirmArchiving(place.scope, place.element)))
        await place.scope.service('TavrikStore').dispatch(actionsOf(place).deprecate())
    },
  },
} satisfies Record<string, FieldCommand>
export type FieldCommandName = keyof typeof fieldCommands

export interface OfferedCommand {
  name: FieldCommandName
  icon: IconName
  title: string
  /** Why it can't be used. */
  reason: string | undefined
  run(): Promise<unknown>
}

/** Those that a field has and this user may give, in the order named. A drawing that asks follows the answer. */
export function offerFieldCommands(place: FieldPlace, names: readonly FieldCommandName[]): OfferedCommand[] {
  const { hasPermissionsInResource } = place.scope.service('UserAccessService')
  // flatMap keeps the order of the names, and an empty array drops a command without leaving a
  // gap.
  return names.flatMap(name => {
    const command: FieldCommand = fieldCommands[name]
    const isAllowed = hasPermissionsInResource({ listId: place.list.id, permissions: [command.needs] })
    if (!isAllowed || !command.fits(place)) return []
    const reason = command.reason?.(place)
    return {
      name,
      icon: command.icon,
      title: text(command.title),
      reason,
      // The reason is asked for again at the press, as it may have arisen since the drawing. If
      // there is one now, the promise resolves to undefined and nothing is done.
      run: async () => (command.reason?.(place) ? undefined : command.run(place)),
    }
  })
}
