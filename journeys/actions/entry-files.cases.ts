/*
 * Sets out the actions on files attached to an entry as test cases. Each starts from addRecipe,
 * which adds the three tasks, uploads a text file to Milk's files field and returns the stored
 * file with a look at the file names on each entry. The cases then add, share, rename or archive a
 * file, naming it by what the upload returned.
 */
import type { StoredFile } from '#contract/files'
import { createUUID } from '#shared/utils/random'
import { defineCases } from './cases'
import { addTasks, editorsOfAll } from './entries.cases'
import type { ActionWorld } from './world'

/**
 * Builds a new File on each call, so the upload in addRecipe and the one under test don't share an
 * object.
 */
const aFile = () => new File(['2 cups of flour'], 'recipe.txt', { type: 'text/plain' })

/** Milk has a recipe. */
async function addRecipe(world: ActionWorld) {
  const tasks = await addTasks(world)
  const elementUuid = world.field('files').uuid
  const file = await world.upload<StoredFile>(
    `lists/${world.listId}/entries/${tasks.milk.uuid}/elements/${elementUuid}/files`,
    aFile(),
  )
  // Entries without files show an empty array, so the start reads recipe.txt on Milk and nothing
  // on Bread and Jam.
  const look = tasks.lookAt(entry =>
    ((entry[`${elementUuid}_filesData`] ?? []) as StoredFile[]).map(({ fileName }) => fileName),
  )
  return { ...tasks, elementUuid, file, look }
}

const usual = { offline: 'shown', canBeUndone: true, allowed: editorsOfAll } as const

export default defineCases({
  UPLOAD_FILE_FOR_LIST_ENTRY: {
    ...usual,
    offline: 'refused',
    // Milk already has a recipe.txt, so this adds a second file of the same name to the same
    // field.
    async prepare(world) {
      const { one, elementUuid, look } = await addRecipe(world)
      return { identifiers: one, payload: { uuid: createUUID(), file: aFile(), elementUUID: elementUuid }, look }
    },
  },
  ADD_FILES_TO_LIST_ENTRY: {
    ...usual,
    // Passes the file already stored for Milk on to Jam, so no bytes are uploaded and both entries
    // name one file.
    async prepare(world) {
      const { jam, file, elementUuid, look } = await addRecipe(world)
      return { identifiers: { listId: world.listId, uuid: jam.uuid }, payload: { files: [file], elementUuid }, look }
    },
  },
  UPDATE_LIST_ENTRY_FILE: {
    ...usual,
    async prepare(world) {
      const { one, file, elementUuid, look } = await addRecipe(world)
      return {
        identifiers: one,
        payload: { fileId: file.id, elementUuid, updateParams: { fileName: 'pancakes.txt' } },
        look,
      }
    },
  },
  DEPRECATE_LIST_ENTRY_FILE: {
    ...usual,
    async prepare(world) {
      const { one, file, elementUuid, look } = await addRecipe(world)
      return { identifiers: one, payload: { fileId: file.id, elementUuid }, look }
    },
  },
})
