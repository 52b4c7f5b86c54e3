import { hash } from 'node:crypto';
import { type AlertContext, type AlertDetail, emitSecurityAlert } from './alerts.ts';

export const TAMPER_WINDOW_MS = 10 * 60_000;
const SCRIPTS_NAMED = 5;

export type TamperKind = 'script' | 'resource' | 'egress';
export type ResourceState = 'same' | 'changed';

const lastRaised = new Map<TamperKind, number>();

/** Raises an alert, and a second one when signals of different kinds come close enough together to be related. */
export function tamperSignal(ctx: AlertContext, kind: TamperKind, detail: AlertDetail = {}, now = Date.now()): void {
  emitSecurityAlert(ctx, { code: `tamper-${kind}`, detail });
  lastRaised.set(kind, now);
  const recent = [...lastRaised].filter(([, time]) => now - time < TAMPER_WINDOW_MS).map(([name]) => name);
  if (recent.length > 1)
    emitSecurityAlert(ctx, { code: 'tamper-linked', detail: { signals: recent.sort().join(',') } });
}

export function resetTamperSignals(): void {
  lastRaised.clear();
}

/** The scripts of a page: `src:` and the address of an external one, `inline:` and a digest of an inline one. */
export function scriptsOf(html: string | Buffer): Set<string> {
  const scripts = new Set<string>();
  // Cutting at the closing tags first keeps the scan linear on a page that opens many scripts and closes none.
  for (const stretch of html
    .toString()
    .split(/<\/script\s*>/i)
    .slice(0, -1)) {
    const start = stretch.search(/<script\b/i);
    const tagEnd = start < 0 ? -1 : stretch.indexOf('>', start);
    if (tagEnd < 0) continue;
    const [, src] = /\ssrc\s*=\s*["']?([^"'\s>]+)/i.exec(stretch.slice(start, tagEnd)) ?? [];
    const content = stretch.slice(tagEnd + 1);
    if (src) scripts.add(`src:${src}`);
    else if (content.trim()) scripts.add(`inline:${hash('sha256', content).slice(0, 16)}`);
  }
  return scripts;
}

interface Baseline {
  readonly digest: string;
  readonly scripts: ReadonlySet<string>;
  stamp: string;
  state: ResourceState;
  alerted: boolean;
}

export type ResourceGuard = ReturnType<typeof createResourceGuard>;

/** Notices a static file whose content is no longer what this process first served. */
export function createResourceGuard(ctx: AlertContext) {
  const baselines = new Map<string, Baseline>();
  const scriptsIn = (file: string, content: Buffer) =>
    /\.html?$/i.test(file) ? scriptsOf(content) : new Set<string>();

  return {
    /** The file is read only when its `stamp` differs from the last one. `rel` names it in an alert. */
    check(file: string, stamp: string, read: () => Buffer, rel = file): ResourceState {
      const known = baselines.get(file);
      if (known?.stamp === stamp) return known.state;
      const content = read();
      const digest = hash('sha256', content);
      if (!known) {
        baselines.set(file, { digest, scripts: scriptsIn(file, content), stamp, state: 'same', alerted: false });
        return 'same';
      }
      known.stamp = stamp;
      known.state = digest === known.digest ? 'same' : 'changed';
      if (known.state === 'changed' && !known.alerted) {
        known.alerted = true;
        const added = [...scriptsIn(file, content)].filter((script) => !known.scripts.has(script));
        if (added.length === 0) tamperSignal(ctx, 'resource', { file: rel });
        else tamperSignal(ctx, 'script', { file: rel, scripts: added.slice(0, SCRIPTS_NAMED).join(' ') });
      }
      return known.state;
    },
  };
}
