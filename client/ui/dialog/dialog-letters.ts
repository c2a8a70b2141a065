/** What a dialog's name and that of its file have in common: "RenameListDialog", "rename-list.dialog". */
export const lettersOf = (name: string): string =>
  name
    .replace(/\W/g, '')
    .toLowerCase()
    .replace(/dialog$/, '')
