/** Chats, activities and meetings belong to a list or to a workspace. */
export type ListOrWorkspaceId = Readonly<{ listId: number } | { workspaceId: number }>

interface InListOrWorkspace {
  listId?: number | null | undefined
  workspaceId?: number | null | undefined
}

/** The list counts: its records name its workspace too. */
export const listOrWorkspaceIdOf = ({ listId, workspaceId }: InListOrWorkspace): ListOrWorkspaceId =>
  listId ? { listId } : { workspaceId: workspaceId as number }
