declare module 'virtual:icons' {
  type Drawings = Record<string, string>
  export const icons: Drawings
  export const others: Record<string, () => Promise<{ default: Drawings }>>
}

declare module 'virtual:icons/areas' {
  const drawings: Record<string, string>
  export default drawings
}

declare module 'virtual:icon-words' {
  const words: Readonly<Record<string, string>>
  export default words
}
