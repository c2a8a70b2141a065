/** `#abc` or `#aabbcc` with a transparency from 0 to 1. What is no such colour can't be seen. */
export function hexToRgba(hex: string, alpha = 1): string {
  if (!/^#(?:[\da-f]{3}|[\da-f]{6})$/i.test(hex)) {
    console.error('Invalid hexadecimal', hex)
    return 'rgba(0,0,0,0)'
  }
  const digits = hex.length === 4 ? hex.replace(/[^#]/g, '$&$&') : hex
  const channels = [1, 3, 5].map(start => Number.parseInt(digits.slice(start, start + 2), 16))
  return `rgba(${channels.join(',')}, ${Math.min(Math.max(alpha, 0), 1)})`
}
