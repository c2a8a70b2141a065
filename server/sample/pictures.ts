/** Two pictures of the label system, so that a field of files has something to show. */
const bag = (left: number, color: string, label: string) => `
  <path fill="${color}" d="M${left} 68h128l8 200H${left - 8}z"/><path fill="#000" opacity=".12" d="M${left} 68h128v18H${left}z"/>
  <path fill="${label}" d="M${left + 24} 124h80v92h-80z"/><circle cx="${left + 64}" cy="156" r="16" fill="${color}"/>
  <path fill="${color}" d="M${left + 36} 188h56v5H${left + 36}zM${left + 44} 199h40v5H${left + 44}z"/>`

const draw = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="1280" height="640" viewBox="0 0 640 320">${content}</svg>`

export const pictures = [
  {
    fileName: 'label-system.png',
    svg: draw(`<path fill="#e7ddcf" d="M0 0h640v320H0z"/><path fill="#d9cbb8" d="M0 244h640v76H0z"/>
      ${bag(104, '#2f5d50', '#f1e3c8')}${bag(256, '#c8623a', '#f6e9d2')}${bag(408, '#22384f', '#e9d9b8')}`),
  },
  {
    fileName: 'colours.png',
    svg: draw(`<path fill="#c8623a" d="M0 0h160v320H0z"/><path fill="#2f5d50" d="M160 0h160v320H160z"/>
      <path fill="#eab765" d="M320 0h160v320H320z"/><path fill="#22384f" d="M480 0h160v320H480z"/>`),
  },
]
