// How full a session's context window is, in the words and numbers that the ring and its pop-over show.

import { clamp } from '../../../src/common/clamp.ts';
import { BREAKDOWN_IDS, type BreakdownEntry } from '../../../src/common/context-breakdown.ts';
import type { ContextFigures } from '../../../src/common/protocol/payloads/turn.ts';
import type { MessageKey, MessageVars } from '../../core/i18n/translate.ts';

const CTX_USAGE_KEYS = {
  system: 'contextUsageSystem',
  tools: 'contextUsageTools',
  messages: 'contextUsageMessages',
  mcp: 'contextUsageMcp',
  skills: 'contextUsageSkills',
} as const;

type Translate = (key: MessageKey, vars?: MessageVars) => string;

export interface UsageRow {
  id: string;
  label: string;
  pctLabel: string;
  barPct: number;
}

/** To one decimal, and without it when whole. */
export function fmtPct(value: number): string {
  return String(Math.round(value * 10) / 10);
}

/** Such as "0.4K", "128K" or "1.5M". */
export function fmtTok(tokens: number): string {
  return tokens >= 1_000_000 ? `${fmtPct(tokens / 1_000_000)}M` : `${fmtPct(tokens / 1000)}K`;
}

function tokenLabels({ contextTokens, contextWindow }: ContextFigures) {
  return { used: fmtTok(contextTokens), window: fmtTok(contextWindow) };
}

/** The props of `CtxRing`. */
export function ctxRing(figures: ContextFigures, t: Translate) {
  const pct = clamp(figures.contextPct || 0, 0, 100);
  const level = pct >= 90 ? 'danger' : pct >= 75 ? 'warn' : '';
  const tip = t('contextUsageTip', { pct: fmtPct(pct), ...tokenLabels(figures) });
  return { show: figures.contextWindow > 0, pct, level, tip };
}

/** The figures of `CtxUsagePop`. Every kind of content has its row, also before the breakdown has arrived. */
export function ctxUsagePop(figures: ContextFigures, breakdown: readonly BreakdownEntry[] | null, t: Translate) {
  const { contextTokens, contextWindow, contextPct } = figures;
  const total = contextWindow > 0 ? Math.min(100, (contextTokens / contextWindow) * 100) : contextPct;
  const rows = BREAKDOWN_IDS.map((id): UsageRow => {
    const pct = breakdown?.find((entry) => entry.id === id)?.pct ?? 0;
    return { id, label: t(CTX_USAGE_KEYS[id]), pctLabel: `${fmtPct(pct)}%`, barPct: Math.max(0, pct) };
  });
  return { pctLabel: `${fmtPct(total)}%`, usedLabel: t('contextUsageUsed', tokenLabels(figures)), rows };
}
