import { component, joinNames, type Observable, peek, text } from '#client/core'
import { Button, Empty } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'

interface RequiredFieldsProps {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  missing$: Observable<readonly FieldTypeName[]>
}

/** In the place of a view whose list lacks fields: names them, and makes them. The view opens by itself when they are there. */
export const RequiredFields = component<RequiredFieldsProps>('tavrikViewRequiredElements', (props, scope) => {
  const { list$, listElements$, missing$ } = props
  const store = scope.service('TavrikStore')
  const generator = scope.service('ListElementGenerator')
  const { hasPermissionsInResource } = scope.service('UserAccessService')

  /** One after the other, so that a second try goes on with what is still missing. */
  async function create(): Promise<void> {
    const listId = peek(list$).id
    for (const name of peek(missing$)) {
      const field = generator.createListElementFor({
        elementcategory: elementcategoriesByName[name],
        listElements: peek(listElements$),
      })
      await store.dispatch(store.elements({ listId }).create(field))
    }
  }

  return () => {
    const missing = missing$.getValue()
    const names = missing.map(name => text(elementcategoriesByName[name].translateId))
    const canCreate = hasPermissionsInResource({ listId: list$.getValue().id, permissions: ['createListElements'] })
    return (
      <Empty
        icon="columns-3"
        title={text('REQUIRED_FIELDS.TITLE', { count: missing.length })}
        text={text(canCreate ? 'REQUIRED_FIELDS.TEXT' : 'REQUIRED_FIELDS.ASK_ADMIN', { fields: joinNames(names) })}
      >
        {canCreate && (
          <Button kind="primary" icon="plus" onPress={create}>
            {text('REQUIRED_FIELDS.CREATE', { count: missing.length })}
          </Button>
        )}
      </Empty>
    )
  }
})
