/** What new lists of tasks call the stage between the first and the last one, in the language of whoever makes them. */
export const namesOfDoing: Readonly<Record<string, string>> = {
  en: 'In progress',
  de: 'In Arbeit',
  es: 'En curso',
  fr: 'En cours',
  it: 'In corso',
  pt: 'Em andamento',
  ru: 'В работе',
  ja: '進行中',
  ko: '진행 중',
  zh: '進行中',
}
