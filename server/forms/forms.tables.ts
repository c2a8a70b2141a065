import type { Database } from '../runtime'
import { defineTables } from '../tables'

const questions = `
  SELECT DISTINCT viewId, listFilters.id AS filterId, listFilters.listId, makerId FROM (
    SELECT listViews.id AS viewId, listViews.listId, coalesce(listViews.userId, lists.created_by) AS makerId,
      named.atom AS filterUuid, json_extract(listViews.settings, named.path || '.elementId') AS elementId
    FROM listViews JOIN lists ON lists.id = listViews.listId, json_tree(listViews.settings, '$.pages') AS named
    WHERE listViews.type = 23 AND named.key = 'filterUUID' AND named.type = 'text') AS question
  JOIN elements ON elements.id = question.elementId AND elements.listId = question.listId
  JOIN listFilters ON listFilters.uuid = filterUuid AND listFilters.listId = elementData ->> '$.childList.id'`

/** Whether this person (?1) looks after this list (?2), or after a folder that it is open to. */
const mayShare = `
  WITH RECURSIVE
    around (type, id, next) AS (
      SELECT 'List', id, iif(visibility = 1, workspaceId, NULL) FROM lists WHERE id = ?2
      UNION SELECT 'Workspace', workspaces.id, iif(visibility = 1, parentWorkspaceId, NULL) FROM workspaces JOIN around ON workspaces.id = next),
    own (id) AS (
      SELECT groupId FROM groupUsers WHERE userId = ?1 UNION SELECT groupId FROM subgroups JOIN own ON subgroupId = own.id)
  SELECT 1 FROM accesses JOIN around ON resourceType = around.type AND resourceId = around.id
  WHERE deprecated_at IS NULL AND elementRestrictions IS NULL AND (userId = ?1 OR groupId IN (SELECT id FROM own))
    AND roleId IN ('listOwner', 'listAdmin', 'workspaceOwner', 'workspaceAdmin')`

interface Question {
  viewId: number
  filterId: number
  listId: number
  makerId: number | null
}

/** Who has written a question was not noted: the maker of its form stands for them. */
function fill(database: Database): void {
  const isSharing = database.prepare(mayShare)
  const add = database.prepare('INSERT INTO askedFilters (viewId, filterId) VALUES (?, ?)')
  for (const { viewId, filterId, listId, makerId } of database.prepare(questions).all() as unknown as Question[])
    if (isSharing.get(makerId, listId)) add.run(viewId, filterId)
}

export default defineTables(
  'askedFilters',
  [
    // A question for entries of another list names a saved filter there: whoever makes one fills the fields of the filter.
    `CREATE TABLE askedFilters (
      filterId INTEGER NOT NULL REFERENCES listFilters ON DELETE CASCADE, viewId INTEGER NOT NULL REFERENCES listViews ON DELETE CASCADE,
      PRIMARY KEY (filterId, viewId)) STRICT, WITHOUT ROWID;
    CREATE INDEX filtersOfForm ON askedFilters (viewId)`,

    fill,
  ],
  { after: ['views', 'lists', 'accesses', 'organizations'] },
)
