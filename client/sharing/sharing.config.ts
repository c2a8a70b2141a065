import { configure } from '#client/shell'

export default configure(config => {
  config.setInContext('canListBeShared', ['UserAccessService'], ({ UserAccessService }, { list }) =>
    UserAccessService.hasPermissionsInResource({ listId: list.id, permissions: ['createListAccesses'] }),
  )
  config.setInContext(
    'addListMember',
    ['PageScope'],
    ({ PageScope }) =>
      given =>
        import('./adding/add-list-member').then(({ addListMember }) => addListMember(PageScope, given)),
  )
})
