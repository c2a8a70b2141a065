const titles = [
  'Build spaceship',
  'Establish mars colony',
  'Choose cool color for ship',
  'Fuel tanks',
  'Find crew',
  'Test hibernation boxes',
  'Choose flight menu',
  'Find a name for colony',
]

/** For whoever wants to see what a file becomes. One is due today, and one more each day. */
export function exampleCsv(now: Date, random: () => number): string {
  const rows = titles.map((title, place) => {
    const due = new Date(now.getFullYear(), now.getMonth(), now.getDate() + place)
    const [month, day] = [due.getMonth() + 1, due.getDate()].map(part => String(part).padStart(2, '0'))
    return [title, `${month}/${day}/${due.getFullYear()}`, 1 + Math.floor(random() * 5)].join()
  })
  return ['Title,Due Date,Estimation', ...rows].join('\n')
}
