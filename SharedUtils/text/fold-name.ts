/** Equal for names that people take for one: whatever their case, the blanks around them, and how a machine writes accents. */
export const foldName = (name: string): string => name.normalize().trim().toLowerCase()
