declare module 'virtual:icons' {
  type Drawings = Record<string, string>
  export const icons: Drawings
  export const others: Record<string, () => Promise<{ default: Drawings }>>
}
