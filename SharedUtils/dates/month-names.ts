import { deburr } from 'es-toolkit'

const months = [
  'january januar janvier enero gennaio janeiro января',
  'february februar fevrier febrero febbraio fevereiro февраля',
  'march marz mrz mars marzo marco марта',
  'april avril abril aprile апреля',
  'may mai mayo maggio maio мая',
  'june juni juin junio giugno junho июня',
  'july juli juillet julio luglio julho июля',
  'august aout agosto августа',
  'september septembre septiembre settembre setembro сентября',
  'october oktober octobre octubre ottobre outubro октября',
  'november novembre noviembre novembro ноября',
  'december dezember decembre diciembre dicembre dezembro декабря',
]

/**
 * 1 to 12, or 0 for what begins no month's name in any of seven languages. Accents may be missing. "Marina" is no month,
 * though it begins like one.
 */
export const findMonth = (word: string): number =>
  months.findIndex(names => ` ${names}`.includes(` ${deburr(word).toLowerCase()}`)) + 1
