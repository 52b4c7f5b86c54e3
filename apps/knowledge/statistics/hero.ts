/*
 * Turns the statistics into four headline figures, each with a number, its text and a line below.
 * Counts that are absent become zero, so even missing statistics give all four. The wording comes
 * in as functions that take the counts.
 */
import type { KbStats } from '../../../src/common/knowledge/statistics.ts';
import { indexCoverage } from './series.ts';

/** The texts of the headline figures; those with placeholders are functions. */
export interface HeroTexts {
  tagsN(vars: { n: number }): string;
  ready(): string;
  pendingN(vars: { n: number }): string;
  failedN(vars: { n: number }): string;
  tidySub(vars: { u: number; up: number; i: number; ip: number }): string;
  zeroSub(vars: { n: number; p: number }): string;
}

export interface HeroFigure {
  value: number;
  display: string;
  sub: string;
  /** Something has failed. */
  warn?: boolean;
  busy?: boolean;
}

export type StatHero = Record<'size' | 'health' | 'tidy' | 'search', HeroFigure>;

type Stats = { [Part in 'store' | 'query' | 'indexQueue']?: Partial<KbStats[Part]> } & Partial<Pick<KbStats, 'index'>>;

/**
 * An empty whole gives 0 and no division by zero; 1 of 8 is 12.5 and becomes 13.
 */
const percent = (part: number, whole: number) => (whole > 0 ? Math.round((part * 100) / whole) : 0);

/** The four figures on top of the statistics. */
export function buildStatHero(stats: Stats | null | undefined, texts: HeroTexts): StatHero {
  const { store = {}, query = {}, indexQueue = {} } = stats ?? {};
  const { entries = 0, untagged = 0, isolated = 0, tags = [] } = store;
  const { total = 0, zeroHits = 0 } = query;
  const { failed = 0 } = indexQueue;
  const coverage = indexCoverage(stats);
  const health = Math.round(coverage.ratio * 100);
  // Shown under the health figure only while nothing has failed; a failure takes its place and
  // also rules out `busy`.
  const waiting = coverage.pending > 0 ? texts.pendingN({ n: coverage.pending }) : texts.ready();
  // The larger count and not the sum, as an entry can be both untagged and isolated and would
  // count twice.
  const tidy = Math.max(untagged, isolated);

  return {
    size: { value: entries, display: String(entries), sub: texts.tagsN({ n: tags.length }) },
    health: {
      value: health,
      display: `${health}%`,
      sub: failed > 0 ? texts.failedN({ n: failed }) : waiting,
      warn: failed > 0,
      busy: failed === 0 && coverage.pending > 0,
    },
    tidy: {
      value: tidy,
      display: String(tidy),
      sub: texts.tidySub({
        u: untagged,
        up: percent(untagged, entries),
        i: isolated,
        ip: percent(isolated, entries),
      }),
    },
    search: { value: total, display: String(total), sub: texts.zeroSub({ n: zeroHits, p: percent(zeroHits, total) }) },
  };
}
