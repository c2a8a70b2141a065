/** `ReminderTemplateService`: the user's default reminders. Each date field has one at most. */
import { keepTrying, type Needs, ObservableValue, peek, TavrikChangeCallbackMixin } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { Reminder, ReminderTemplate } from '#contract/reminders'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createUUID } from '#shared/utils/random'

/**
 * Both lists are whole, not differences: a listener has to compare them itself to learn which
 * template came or went.
 */
interface TemplateChange {
  oldTemplates: readonly ReminderTemplate[]
  newTemplates: readonly ReminderTemplate[]
}

/**
 * In mode `change` the dialog needs `reminderTemplate`; without it opening is refused.
 */
export interface ReminderTemplateDialogInput {
  mode: 'add' | 'change'
  listElement: ListElement
  listId: number
  reminderTemplate?: ReminderTemplate | null
}

export type ReminderTemplateService = ReturnType<typeof makeReminderTemplateService>
declare module '#client/core' {
  interface Services {
    ReminderTemplateService: ReminderTemplateService
  }
}

type Dependencies = Needs<
  'TavrikStore' | 'ReminderModelService' | 'AuthenticationService' | 'ApplicationEventBus' | 'TavrikUiDialogService'
>

export function makeReminderTemplateService(needed: Dependencies) {
  const { TavrikStore, ReminderModelService, AuthenticationService, ApplicationEventBus, TavrikUiDialogService } =
    needed
  const templates$ = ObservableValue<readonly ReminderTemplate[]>([])
  const callbacks = TavrikChangeCallbackMixin<TemplateChange>()

  // Loads and local removals alike go through here. Only uuid and offset are compared, and order
  // does not count: [a, b] after [b, a] with the same offsets hands back the held array, and
  // nobody is told. An unknown uuid finds no offset and so counts as a difference.
  function take(newTemplates: readonly ReminderTemplate[]): readonly ReminderTemplate[] {
    const oldTemplates = peek(templates$)
    const offsets = new Map(oldTemplates.map(({ uuid, offset }) => [uuid, offset]))
    const isSame =
      newTemplates.length === oldTemplates.length &&
      newTemplates.every(({ uuid, offset }) => offsets.get(uuid) === offset)
    if (isSame) return oldTemplates
    // Set before the callbacks run, so that a listener reading `templates$` already finds the new
    // list.
    templates$.setValue(newTemplates)
    callbacks.triggerChange({ oldTemplates, newTemplates })
    return newTemplates
  }
  const loadReminderTemplates = async () => take(await ReminderModelService.getReminderTemplatesForMe())
  const reload = keepTrying(TavrikStore, loadReminderTemplates)

  // Filters the held list at once, without asking the server. An empty list of elements leaves
  // everything as it is.
  const dropThoseOf = (elements: readonly ListElement[]) => {
    const ids = new Set(elements.map(({ id }) => id))
    if (ids.size) take(peek(templates$).filter(({ elementId }) => !ids.has(elementId)))
  }
  const isDate = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Date.id
  ApplicationEventBus.on('socket::push::remindertemplates', reload)
  // A field that is no longer a date cannot carry a default reminder; changed fields that still
  // are dates keep theirs.
  ApplicationEventBus.on('tavrik-list-elements-changed', changed =>
    dropThoseOf(changed.filter(element => !isDate(element))),
  )
  ApplicationEventBus.on('tavrik-list-elements-removed', dropThoseOf)
  ApplicationEventBus.on('tavrik-list-removed', ({ list }) => {
    if (list.id) take(peek(templates$).filter(({ listId }) => listId !== list.id))
  })

  return {
    templates$: templates$.readOnly(),
    // Only the first load waits for the user. The bus handlers above listen from the moment the
    // service is made.
    init: () => void ObservableValue.when(AuthenticationService.currentUser$, reload),
    onChange: callbacks.onChange,
    triggerChange: callbacks.triggerChange,
    loadReminderTemplates,
    // A condition left out matches every template, so a call without arguments gives the first one
    // held, or undefined when there is none.
    getReminderTemplate: ({
      listId,
      elementId,
    }: {
      listId?: number
      elementId?: number
    } = {}): ReminderTemplate | undefined =>
      templates$
        .getValue()
        .find(
          template =>
            (elementId === undefined || template.elementId === elementId) &&
            (listId === undefined || template.listId === listId),
        ),
    // The template gets a uuid of its own and so stays apart from the reminder it was made from.
    // The casts require a reminder with an offset and a date field. The held list is not touched
    // here; it follows with a load.
    addReminderAsTemplate: ({ offset, listId, elementId, userId }: Reminder) =>
      ReminderModelService.addReminderTemplateForMe({
        uuid: createUUID(),
        offset: offset as string,
        listId,
        elementId: elementId as number,
        userId,
      }),
    async openReminderTemplateModal(input: ReminderTemplateDialogInput): Promise<unknown> {
      // As the method is async, the caller gets this as a rejected promise.
      if (input.mode === 'change' && !input.reminderTemplate) throw new Error('ReminderTemplate to edit required')
      return TavrikUiDialogService.createDialog('ReminderTemplateModal', input).open()
    },
  }
}
