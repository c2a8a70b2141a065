/** A small view in one category colour, drawn from the tokens, so that every theme has its own. */
import './cover.css'
import type { VNode } from 'preact'

const [strong, full, soft, faint] = [
  'var(--tav-border-strong)',
  'var(--ui-color)',
  'var(--ui-color-soft)',
  'var(--tav-pressed)',
]
const words = (x: number, y: number, width: number, fill = strong) => (
  <rect x={x} y={y} width={width} height="4" rx="2" fill={fill} />
)
const label = (x: number, y: number, width: number, fill = soft) => (
  <rect x={x} y={y} width={width} height="8" rx="2" fill={fill} />
)
const across = (y: number) => <rect x="0" y={y} width="200" height="1" fill={faint} />
const down = (x: number) => <rect x={x} y="0" width="1" height="120" fill={faint} />
/** Of the rows of a table and a list. */
const pitch = 18

const views = {
  board: () => (
    <>
      <rect x="12" y="14" width="5" height="5" rx="3" fill={full} />
      {words(21, 14.5, 24)}
      <rect x="12" y="26" width="54" height="30" rx="4" fill={faint} />
      {words(18, 33, 36)}
      {words(18, 41, 22)}
      <rect x="12" y="61" width="54" height="22" rx="4" fill={soft} />
      {words(18, 68, 30, full)}
      <rect x="12" y="88" width="54" height="22" rx="4" fill={faint} />
      {words(18, 95, 24)}
      <rect x="73" y="14" width="5" height="5" rx="3" fill={full} />
      {words(82, 14.5, 24)}
      <rect x="73" y="26" width="54" height="22" rx="4" fill={soft} />
      {words(79, 33, 36, full)}
      <rect x="73" y="53" width="54" height="38" rx="4" fill={faint} />
      {words(79, 60, 30)}
      {words(79, 68, 22)}
      <rect x="134" y="14" width="5" height="5" rx="3" fill={full} />
      {words(143, 14.5, 24)}
      <rect x="134" y="26" width="54" height="22" rx="4" fill={faint} />
      {words(140, 33, 36)}
      <rect x="134" y="53" width="54" height="22" rx="4" fill={faint} />
      {words(140, 60, 30)}
      <rect x="134" y="80" width="54" height="30" rx="4" fill={soft} />
      {words(140, 87, 24, full)}
      {words(140, 95, 22)}
    </>
  ),
  table: () => (
    <>
      {words(12, 14, 22)}
      {[92, 136, 170].map(x => words(x, 14, 18))}
      {[58, 46, 64, 40, 52].map((length, row) => (
        <>
          {across(25 + pitch * row)}
          {words(12, 32 + pitch * row, length)}
          {label(92, 30 + pitch * row, 30, row % 3 === 0 ? full : soft)}
          {words(136, 32 + pitch * row, 18)}
          {row % 2 === 0 ? words(174, 32 + pitch * row, 14) : words(170, 32 + pitch * row, 18)}
        </>
      ))}
      {across(115)}
    </>
  ),
  list: () => (
    <>
      {[78, 58, 96, 70, 84, 50].map((length, row) => (
        <>
          {row < 2 ? (
            <rect x="12" y={12 + pitch * row} width="9" height="9" rx="5" fill={full} />
          ) : (
            <circle cx="16.5" cy={16.5 + pitch * row} r="4" fill="none" stroke="var(--tav-border-control)" />
          )}
          {words(28, 14.5 + pitch * row, length)}
          {[0, 2, 3, 5].includes(row) && label(160, 12.5 + pitch * row, 28)}
        </>
      ))}
    </>
  ),
  timeline: () => (
    <>
      {[34, 68, 102, 136, 170].map(down)}
      <rect x="12" y="14" width="52" height="11" rx="3" fill={soft} />
      <rect x="44" y="33" width="66" height="11" rx="3" fill={full} />
      <rect x="80" y="52" width="44" height="11" rx="3" fill={soft} />
      <rect x="104" y="71" width="62" height="11" rx="3" fill={full} />
      <rect x="140" y="90" width="48" height="11" rx="3" fill={soft} />
    </>
  ),
  calendar: () => (
    <>
      {[40, 80, 120, 160].map(down)}
      {[32, 64, 96].map(across)}
      <rect x="4" y="14" width="32" height="10" rx="3" fill={soft} />
      <rect x="84" y="14" width="72" height="10" rx="3" fill={full} />
      <rect x="44" y="46" width="32" height="10" rx="3" fill={full} />
      <rect x="164" y="46" width="32" height="10" rx="3" fill={soft} />
      <rect x="4" y="78" width="112" height="10" rx="3" fill={soft} />
      <rect x="124" y="78" width="32" height="10" rx="3" fill={full} />
    </>
  ),
  chart: () => (
    <>
      {words(12, 14, 40)}
      <circle cx="42" cy="62" r="22" fill="none" stroke={soft} stroke-width="9" />
      <circle
        cx="42"
        cy="62"
        r="22"
        fill="none"
        stroke={full}
        stroke-width="9"
        stroke-dasharray="92 200"
        transform="rotate(-90 42 62)"
      />
      <rect x="92" y="66" width="14" height="26" rx="3" fill={soft} />
      <rect x="112" y="52" width="14" height="40" rx="3" fill={soft} />
      <rect x="132" y="58" width="14" height="34" rx="3" fill={soft} />
      <rect x="152" y="38" width="14" height="54" rx="3" fill={soft} />
      <rect x="172" y="24" width="14" height="68" rx="3" fill={full} />
    </>
  ),
} satisfies Record<string, () => VNode>

export type CoverView = keyof typeof views

/** `color` is a name of the palette. */
export const Cover = ({ view, color }: { view: CoverView; color: string }) => (
  <span class="ui-cover" data-color={color}>
    <svg viewBox="0 0 200 120" aria-hidden="true">
      {views[view]()}
    </svg>
  </span>
)
