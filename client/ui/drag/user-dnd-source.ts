/** For a person's picture: it can be dragged onto what takes people. Apart, since pictures load long before drags. */
export const userDndSource = (userId: number | undefined) => ({ 'drag-to-assign-user-id': userId })
