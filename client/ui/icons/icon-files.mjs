/** So many that one icon costs about 3 kB. */
export const iconFiles = 256

/** @param {string} name */
export const fileOfIcon = name =>
  [...name].reduce((number, letter) => (number * 31 + letter.charCodeAt(0)) % 65_521, 0) % iconFiles
