import { component, createCategoryForListElement, ObservableValue, peek, text } from '#client/core'
import { Button, isConfirmed } from '#client/ui'
import type { Category, ListElement } from '#contract/lists'
import { FormRunContext } from '../../run/form-run'
import { answerOf } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

/** One or several labels of the field. A hidden question gives those that are chosen in advance. */
export const CategoriesControl = component<ControlProps>(
  'tavrikFormViewCategoriesInputControl',
  ({ control$, entry$ }, scope) => {
    const { read, write } = answerOf(control$, entry$)
    const run = scope.find(FormRunContext)
    const store = scope.service('TavrikStore')
    /** With the labels that were made here. */
    const renewed$ = ObservableValue<ListElement | undefined>(undefined)
    const present$ = scope.ComputedObservableValue(() => {
      const control = control$.getValue()
      return { ...control, element: renewed$.getValue() ?? control.element }
    })
    const categories$ = scope.ComputedObservableValue(() =>
      (present$.getValue().element?.elementData?.predefinedCategories ?? []).filter(
        (category): category is Category & { id: number } => category.id !== undefined && !category.deprecated_at,
      ),
    )
    const answer$ = scope.ComputedObservableValue(() => read('categories') ?? undefined)
    const chosen$ = scope.ComputedObservableValue(() => answer$.getValue() ?? [])
    const { defaultValue, multiple: takesSeveral } = peek(control$)
    const limit = (ids: number[]) => (takesSeveral ? ids : ids.slice(0, 1))
    // Links and kept answers can name labels that are archived: nobody could take away what is not shown.
    const shown = limit(peek(chosen$).filter(id => peek(categories$).some(category => category.id === id)))
    // Whoever has taken all labels away finds them gone after a reload too.
    const isEmptied = peek(answer$)?.length === 0
    if (shown.length < peek(chosen$).length) write({ categories: shown })
    if (Array.isArray(defaultValue) && !isEmptied && !shown.length) {
      const given = peek(categories$).filter(({ uuid }) => defaultValue.includes(uuid))
      if (given.length) write({ categories: limit(given.map(({ id }) => id)) })
    }
    const error$ = scope.ComputedObservableValue(() => findWrong(present$, entry$))

    function toggle(id: number): void {
      const { multiple, required } = peek(control$)
      const chosen = peek(chosen$)
      if (!chosen.includes(id)) write({ categories: multiple ? [...chosen, id] : [id] })
      else if (multiple || !required) write({ categories: chosen.filter(each => each !== id) })
    }
    async function create(): Promise<void> {
      const { element } = peek(control$)
      if (!element) return
      const asked = scope.service('TavrikConfirmService').prompt({
        title: text('FORM.NEW_LABEL', { field: element.name }),
        okButtonText: text('BUTTONS.CREATE'),
      })
      const name = (await isConfirmed(asked)) ? (await asked).trim() : ''
      if (!name) return
      const { listId, uuid } = element
      // Others may have added labels since this page was opened.
      const present = (await store.elements({ listId }).load()).find(each => each.uuid === uuid) ?? element
      const made = await createCategoryForListElement({
        listElement: present,
        name,
        async save({ elementData }) {
          const changed = await store.dispatch(store.element({ listId, uuid }).update({ elementData }), {
            waitForServerResponse: true,
          })
          renewed$.setValue(changed)
          return changed
        },
      })
      if (made?.id !== undefined) toggle(made.id)
    }
    // Strangers can't change the fields of a list.
    const canCreate = () =>
      control$.getValue().allowCreation && run && !scope.service('AuthenticationService').isGuest()

    return () => {
      const { multiple, readOnly } = control$.getValue()
      return (
        <Question control$={control$} error$={error$} help={multiple ? text('FORM.CHOOSE_ALL') : undefined}>
          <div class="tavrik-form-choices">
            {categories$.getValue().map(({ id, name }) => (
              <label key={id} class="tavrik-form-choice">
                <input
                  type={multiple ? 'checkbox' : 'radio'}
                  class={multiple ? 'ui-check' : 'ui-check ui-check--radio'}
                  checked={chosen$.getValue().includes(id)}
                  disabled={readOnly === true}
                  onClick={() => toggle(id)}
                />
                <span dir="auto">{name}</span>
              </label>
            ))}
          </div>
          {canCreate() && (
            <Button kind="quiet" icon="plus" onPress={() => void create()}>
              {text('BUTTONS.CREATE')}
            </Button>
          )}
        </Question>
      )
    }
  },
)
