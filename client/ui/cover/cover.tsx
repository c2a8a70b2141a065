/** A small view in one category colour, drawn from the tokens, so that every theme has its own. */
import './cover.css'
import type { VNode } from 'preact'

const views = {
  board: () => (
    <>
      <rect x="12" y="14" width="5" height="5" rx="3" fill="var(--ui-color)" />
      <rect x="21" y="14.5" width="24" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="12" y="26" width="54" height="30" rx="4" fill="var(--tav-pressed)" />
      <rect x="18" y="33" width="36" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="18" y="41" width="22" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="12" y="61" width="54" height="22" rx="4" fill="var(--ui-color-soft)" />
      <rect x="18" y="68" width="30" height="4" rx="2" fill="var(--ui-color)" />
      <rect x="12" y="88" width="54" height="22" rx="4" fill="var(--tav-pressed)" />
      <rect x="18" y="95" width="24" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="73" y="14" width="5" height="5" rx="3" fill="var(--ui-color)" />
      <rect x="82" y="14.5" width="24" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="73" y="26" width="54" height="22" rx="4" fill="var(--ui-color-soft)" />
      <rect x="79" y="33" width="36" height="4" rx="2" fill="var(--ui-color)" />
      <rect x="73" y="53" width="54" height="38" rx="4" fill="var(--tav-pressed)" />
      <rect x="79" y="60" width="30" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="79" y="68" width="22" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="134" y="14" width="5" height="5" rx="3" fill="var(--ui-color)" />
      <rect x="143" y="14.5" width="24" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="134" y="26" width="54" height="22" rx="4" fill="var(--tav-pressed)" />
      <rect x="140" y="33" width="36" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="134" y="53" width="54" height="22" rx="4" fill="var(--tav-pressed)" />
      <rect x="140" y="60" width="30" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="134" y="80" width="54" height="30" rx="4" fill="var(--ui-color-soft)" />
      <rect x="140" y="87" width="24" height="4" rx="2" fill="var(--ui-color)" />
      <rect x="140" y="95" width="22" height="4" rx="2" fill="var(--tav-border-strong)" />
    </>
  ),
  table: () => (
    <>
      <rect x="12" y="14" width="22" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="92" y="14" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="136" y="14" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="170" y="14" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="0" y="25" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="12" y="32" width="58" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="92" y="30" width="30" height="8" rx="2" fill="var(--ui-color)" />
      <rect x="136" y="32" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="174" y="32" width="14" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="0" y="43" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="12" y="50" width="46" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="92" y="48" width="30" height="8" rx="2" fill="var(--ui-color-soft)" />
      <rect x="136" y="50" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="170" y="50" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="0" y="61" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="12" y="68" width="64" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="92" y="66" width="30" height="8" rx="2" fill="var(--ui-color-soft)" />
      <rect x="136" y="68" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="174" y="68" width="14" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="0" y="79" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="12" y="86" width="40" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="92" y="84" width="30" height="8" rx="2" fill="var(--ui-color)" />
      <rect x="136" y="86" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="170" y="86" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="0" y="97" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="12" y="104" width="52" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="92" y="102" width="30" height="8" rx="2" fill="var(--ui-color-soft)" />
      <rect x="136" y="104" width="18" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="174" y="104" width="14" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="0" y="115" width="200" height="1" fill="var(--tav-pressed)" />
    </>
  ),
  list: () => (
    <>
      <rect x="12" y="12" width="9" height="9" rx="5" fill="var(--ui-color)" />
      <rect x="28" y="14.5" width="78" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="160" y="12.5" width="28" height="8" rx="2" fill="var(--ui-color-soft)" />
      <rect x="12" y="30" width="9" height="9" rx="5" fill="var(--ui-color)" />
      <rect x="28" y="32.5" width="58" height="4" rx="2" fill="var(--tav-border-strong)" />
      <circle cx="16.5" cy="52.5" r="4" fill="none" stroke="var(--tav-border-control)" />
      <rect x="28" y="50.5" width="96" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="160" y="48.5" width="28" height="8" rx="2" fill="var(--ui-color-soft)" />
      <circle cx="16.5" cy="70.5" r="4" fill="none" stroke="var(--tav-border-control)" />
      <rect x="28" y="68.5" width="70" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="160" y="66.5" width="28" height="8" rx="2" fill="var(--ui-color-soft)" />
      <circle cx="16.5" cy="88.5" r="4" fill="none" stroke="var(--tav-border-control)" />
      <rect x="28" y="86.5" width="84" height="4" rx="2" fill="var(--tav-border-strong)" />
      <circle cx="16.5" cy="106.5" r="4" fill="none" stroke="var(--tav-border-control)" />
      <rect x="28" y="104.5" width="50" height="4" rx="2" fill="var(--tav-border-strong)" />
      <rect x="160" y="102.5" width="28" height="8" rx="2" fill="var(--ui-color-soft)" />
    </>
  ),
  timeline: () => (
    <>
      <rect x="34" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="68" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="102" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="136" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="170" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="12" y="14" width="52" height="11" rx="3" fill="var(--ui-color-soft)" />
      <rect x="44" y="33" width="66" height="11" rx="3" fill="var(--ui-color)" />
      <rect x="80" y="52" width="44" height="11" rx="3" fill="var(--ui-color-soft)" />
      <rect x="104" y="71" width="62" height="11" rx="3" fill="var(--ui-color)" />
      <rect x="140" y="90" width="48" height="11" rx="3" fill="var(--ui-color-soft)" />
    </>
  ),
  calendar: () => (
    <>
      <rect x="40" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="80" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="120" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="160" y="0" width="1" height="120" fill="var(--tav-pressed)" />
      <rect x="0" y="32" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="0" y="64" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="0" y="96" width="200" height="1" fill="var(--tav-pressed)" />
      <rect x="4" y="14" width="32" height="10" rx="3" fill="var(--ui-color-soft)" />
      <rect x="84" y="14" width="72" height="10" rx="3" fill="var(--ui-color)" />
      <rect x="44" y="46" width="32" height="10" rx="3" fill="var(--ui-color)" />
      <rect x="164" y="46" width="32" height="10" rx="3" fill="var(--ui-color-soft)" />
      <rect x="4" y="78" width="112" height="10" rx="3" fill="var(--ui-color-soft)" />
      <rect x="124" y="78" width="32" height="10" rx="3" fill="var(--ui-color)" />
    </>
  ),
  chart: () => (
    <>
      <rect x="12" y="14" width="40" height="4" rx="2" fill="var(--tav-border-strong)" />
      <circle cx="42" cy="62" r="22" fill="none" stroke="var(--ui-color-soft)" stroke-width="9" />
      <circle
        cx="42"
        cy="62"
        r="22"
        fill="none"
        stroke="var(--ui-color)"
        stroke-width="9"
        stroke-dasharray="92 200"
        transform="rotate(-90 42 62)"
      />
      <rect x="92" y="66" width="14" height="26" rx="3" fill="var(--ui-color-soft)" />
      <rect x="112" y="52" width="14" height="40" rx="3" fill="var(--ui-color-soft)" />
      <rect x="132" y="58" width="14" height="34" rx="3" fill="var(--ui-color-soft)" />
      <rect x="152" y="38" width="14" height="54" rx="3" fill="var(--ui-color-soft)" />
      <rect x="172" y="24" width="14" height="68" rx="3" fill="var(--ui-color)" />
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
