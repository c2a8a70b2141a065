import { fieldViewOf } from '#client/controls'
import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, iconOf, ListRow, ListSection } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'

interface SelectElementInput {
  list: List
  elements: readonly ListElement[]
  /** The types that may be picked. */
  validElementcategories: readonly { id: number }[]
  dialogTitle: string
  selectedElementUUID?: string
  /** Picking none is an answer, too: null. */
  nullable?: boolean
  /** Makes a new field. It is offered to those who may. */
  canCreate?: boolean
  createElement?: () => Promise<ListElement>
}

/** One field of a list, such as the one that a view is sorted by. */
export const SelectOrCreateElementDialog = defineDialog<SelectElementInput, ListElement | null>(
  'SelectOrCreateElementDialog',
  { size: 'small', isForm: false },
  (props, scope, $dialog) => {
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const mayCreate = () =>
      props.canCreate$.getValue() === true &&
      scope.service('appConfig').get('supportsCreatingCustomElements') &&
      hasPermissionsInResource({ listId: props.list$.getValue().id, permissions: ['createListElements'] })
    async function create(): Promise<void> {
      const element = await props.createElement()
      if (element) void $dialog.finish(element)
    }
    const isStatic = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory]?.isStatic === true
    const renderFields = (elements: readonly ListElement[]) =>
      elements.map(element => (
        <ListRow
          key={element.uuid}
          title={element.name}
          icon={iconOf(fieldViewOf(element).iconClassNames)}
          isSelected={element.uuid === props.selectedElementUUID$.getValue()}
          onPress={() => void $dialog.finish(element)}
        />
      ))
    return () => {
      const valid = new Set(props.validElementcategories$.getValue().map(({ id }) => id))
      const elements = props.elements$.getValue().filter(({ elementcategory }) => valid.has(elementcategory))
      const ofSystem = elements.filter(isStatic)
      return (
        <>
          <DialogHeader title={props.dialogTitle$.getValue()} />
          <DialogContent>
            <ListSection>
              {props.nullable$.getValue() === true && (
                <ListRow
                  title={text('NO_SELECTION')}
                  isSelected={props.selectedElementUUID$.getValue() === undefined}
                  onPress={() => void $dialog.finish(null)}
                />
              )}
              {renderFields(elements.filter(element => !isStatic(element)))}
            </ListSection>
            {ofSystem.length > 0 && <ListSection>{renderFields(ofSystem)}</ListSection>}
            {mayCreate() && (
              <ListSection>
                <ListRow icon="plus" kind="action" title={text('VIEWS.NEW_FIELD')} onPress={() => create()} />
              </ListSection>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SelectOrCreateElementDialog: typeof SelectOrCreateElementDialog
  }
}
