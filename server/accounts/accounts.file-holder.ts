import { defineFileHolders, findAddressed } from '../files/holder'

export default defineFileHolders({
  table: 'users',
  /** Whoever knows the address may open a person's picture. What else lies with a person is theirs alone. */
  openReader:
    from =>
    ({ holderId, part }) =>
      part === 'imageLink' || holderId === from.caller.user?.id,
  records: {
    resources: ['CURRENT_USER'],
    /** With an account goes what lay with it alone, never what it has brought to others. */
    findNamed: ({ deprecated_at, imageLink, settings }) =>
      deprecated_at
        ? undefined
        : {
            imageLink: imageLink ? [imageLink] : [],
            // Other settings remember what somebody has looked for and opened: that gives them nothing.
            settings: findAddressed(settings?.projectsDashboardWidgets),
          },
  },
})
