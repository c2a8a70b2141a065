import {
  anyStringMatches,
  closestFirst,
  component,
  createCategoryForListElement,
  ignoreCancel,
  type Observable,
  ObservableValue,
  peek,
  text,
} from '#client/core'
import { Button, type Choices, Dot, findDialog, OptionList, type OverCell } from '#client/ui'
import type { Category, List, ListElement } from '#contract/lists'
import { followPermission } from '../permission'
import { findOfferedCategories } from './find-categories'

export interface CategoriesWording {
  categorySearchPlaceholder: string
  categorySearchOrCreatePlaceholder: string
  noCategoriesFound: string
  noCategoriesAvailable: string
}

interface CategoriesEditProps {
  /** Absent where nobody may add a category. */
  list$?: Observable<List>
  listElement$: Observable<ListElement>
  /** Shared with whoever saves it. In the order in which they were chosen. */
  selectedCategories$: ObservableValue<readonly Category[]>
  /** Hears of the user's own changes only. */
  onChange?: () => void
  /** A category is being made that will be chosen then. */
  onCreate?: (creation: Promise<unknown>) => void
  overCell?: OverCell
  /** In place of the usual texts. */
  wording?: Partial<CategoriesWording>
  showCategorySettingsToggle?: boolean
  offerCreation?: boolean
  initialQuery?: string
}

/** So many are taken in at a glance. */
const glance = 5

const findNamed = (categories: readonly Category[], wanted: string) =>
  categories.findLast(({ name }) => name.toLowerCase() === wanted.toLowerCase())

/** Chooses among the categories of a field. A name that nobody has yet becomes a new one, where the user may add it. */
export const CategoriesEdit = component<CategoriesEditProps>('tavrikUiCategoriesEdit', (props, scope) => {
  const { list$, listElement$, selectedCategories$, onChange, wording$, offerCreation$, showCategorySettingsToggle$ } =
    props
  const store = scope.service('TavrikStore')
  const query$ = ObservableValue(peek(props.initialQuery$) ?? '')
  const isMultiple = () => listElement$.getValue().elementData?.multiple !== false

  const list = peek(list$)
  const mayChangeFields$ = list ? followPermission(scope, list, 'updateListElements') : ObservableValue(false)
  const canCreate$ = scope.ComputedObservableValue(
    () =>
      // A new category gets its number from the server.
      store.isOnline$.getValue() &&
      mayChangeFields$.getValue() &&
      listElement$.getValue().elementData?.allowInlineCreation !== false &&
      offerCreation$.getValue() !== false,
  )
  // One that is archived is offered to nobody, but whoever has it can take it away.
  const held = new Set(peek(selectedCategories$).map(({ uuid }) => uuid))
  const offered$ = scope.ComputedObservableValue(() => findOfferedCategories(listElement$.getValue(), held))
  const wanted = () => query$.getValue().trim().toLowerCase()
  const shown$ = scope.ComputedObservableValue(() =>
    closestFirst(
      offered$.getValue().filter(({ name }) => anyStringMatches([name], wanted())),
      wanted(),
      ({ name }) => [name],
    ),
  )
  const sameName = () => findNamed(offered$.getValue(), wanted())

  const isSelected = (category: Category) => selectedCategories$.getValue().some(({ uuid }) => uuid === category.uuid)
  function select(category: Category): void {
    const others = isMultiple() ? peek(selectedCategories$) : []
    selectedCategories$.setValue([...others.filter(({ uuid }) => uuid !== category.uuid), category])
    onChange()
  }
  function toggleCategory(category: Category): void {
    if (isSelected(category)) {
      selectedCategories$.setValue(peek(selectedCategories$).filter(({ uuid }) => uuid !== category.uuid))
      onChange()
    } else select(category)
  }

  /** As the last creation has left it: the page is told of that a little later. */
  let element = peek(listElement$)
  scope.own(
    listElement$.onChange(changed => {
      element = changed
    }),
  )
  /** Whoever types on names the next one already: each is added to what the one before has left. */
  let creation: Promise<unknown> = Promise.resolve()
  /** A failure leaves the name in its field. */
  async function createCategory(name: string): Promise<void> {
    const accessor = store.element({ listId: element.listId, uuid: element.uuid })
    const category =
      findNamed(findOfferedCategories(element, held), name) ??
      (await createCategoryForListElement({
        listElement: element,
        name,
        async save({ elementData }) {
          element = await store.dispatch(accessor.update({ elementData }), { waitForServerResponse: true })
          return element
        },
      }))
    if (category && !isSelected(category)) select(category)
    if (peek(query$).trim() === name) query$.setValue('')
  }
  /** What was typed is a category that is there, or one to be made. */
  function create(): void {
    const name = peek(query$).trim()
    const present = sameName()
    if (present) {
      query$.setValue('')
      if (!isSelected(present)) select(present)
    } else if (name && peek(canCreate$)) {
      creation = creation.then(() => createCategory(name).catch(() => {}))
      props.onCreate(creation)
    }
  }

  const settingsOf = findDialog(scope, 'ElementSettingsDialog')
  const openCategoryElementSettings = () =>
    void settingsOf?.({ list: peek(list$) as List, listElement: peek(listElement$) })
      .open()
      .catch(ignoreCancel)
  const isNew = () => canCreate$.getValue() && wanted() !== '' && !sameName()
  const choices: Choices<Category> = {
    options: [],
    key: 'uuid',
    displayKey: 'name',
    drawIconForOption: ({ colorHex }) => <Dot color={colorHex} />,
    // Offered only for a name that nobody has yet.
    get createOption() {
      return isNew() ? () => Promise.reject() : undefined
    },
    get createButtonText() {
      return text('CONTROLS.CATEGORIES.CREATE', { name: query$.getValue().trim() })
    },
  }
  /** Enter means the typed name, until the arrows have led elsewhere. */
  const press = (category: Category | null, isByEnter: boolean) => {
    // Over a cell the first Enter has left it where it is.
    const isTakenOut = category && isSelected(category) && peek(props.overCell$)
    const isTyped = isByEnter && !isTakenOut && category === peek(shown$)[0] && sameName() !== undefined
    if (isTyped) create()
    else if (category) toggleCategory(category)
  }
  return () => {
    const words = wording$.getValue()
    const none = offered$.getValue().length
      ? (words?.noCategoriesFound ?? text('CONTROLS.CATEGORIES.NO_CATEGORIES_FOUND'))
      : (words?.noCategoriesAvailable ?? text('CONTROLS.CATEGORIES.NO_CATEGORIES_AVAILABLE'))
    return (
      <div class="tavrik-ui-categories-edit">
        <OptionList
          choices={choices}
          options={shown$.getValue()}
          label={listElement$.getValue().name}
          isMultiple={isMultiple()}
          hasSearch
          isSearchUnseen={!canCreate$.getValue() && offered$.getValue().length <= glance}
          query$={query$}
          emptyText={none}
          isSelected={category => category !== null && isSelected(category)}
          onPress={press}
          overCell={props.overCell$.getValue()}
          onCreate={create}
        />
        {settingsOf && showCategorySettingsToggle$.getValue() && mayChangeFields$.getValue() && (
          <Button kind="quiet" icon="settings" onPress={openCategoryElementSettings}>
            {text('CONTROLS.CATEGORIES.EDIT')}
          </Button>
        )}
      </div>
    )
  }
})
