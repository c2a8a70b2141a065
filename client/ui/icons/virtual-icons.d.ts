declare module 'virtual:icons' {
  type Drawings = Record<string, string>
  export const icons: Drawings
}

declare module 'virtual:icons/others' {
  const files: readonly (() => Promise<{ default: Record<string, string> }>)[]
  export default files
}

declare module 'virtual:icons/home' {
  const drawings: Record<string, string>
  export default drawings
}

declare module 'virtual:icons/areas' {
  const drawings: Record<string, string>
  export default drawings
}

declare module 'virtual:icon-words' {
  const words: Readonly<Record<string, string>>
  export default words
}
