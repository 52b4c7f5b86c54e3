import type { AppId } from '../../contract.ts';
import { replaceable } from '../../core/replaceable.ts';
import { toast } from '../../ui/toast.ts';
import { attachedApp } from '../attached.ts';
import { host } from '../host.ts';
import { t } from '../i18n.ts';
import { thumbnail } from '../thumbnail.ts';
import { LARGEST, recent } from './recent.ts';

const QUIET_MS = 15_000;
const SHORTEST_GAP_MS = 120_000;
const GAP_MS_PER_MB = 12_000;
/** Taking snapshots may cost one thirtieth of the time. */
const GAP_PER_SNAPSHOT_TIME = 30;
const THUMBNAIL_DELAY_MS = 600;

interface Watch {
  timer: ReturnType<typeof setTimeout> | undefined;
  /** When the first change came that no snapshot holds. */
  since: number | null;
  last: number;
  gap: number;
  toldTooBig: boolean;
}

/** A draft's file carries its key, by which the app's report leads back to the draft. */
export type DraftFile = File & { moDraft?: string };

const watches = new WeakMap<object, Watch>();
const counts = new WeakMap<object, number>();
const keys = new WeakMap<object, string>();
const boundKeys = new Set<string>();

function watchOf(doc: object): Watch {
  let watch = watches.get(doc);
  if (!watch) {
    watch = { timer: undefined, since: null, last: -Infinity, gap: SHORTEST_GAP_MS, toldTooBig: false };
    watches.set(doc, watch);
  }
  return watch;
}

function bind(doc: object, key: string): void {
  keys.set(doc, key);
  boundKeys.add(key);
}

/** Whether a document of this page belongs to the entry. */
export function isBound(key: string): boolean {
  return boundKeys.has(key);
}

/** The app reports that it has opened a file. */
export async function opened(file: DraftFile, doc: object): Promise<void> {
  const app = attachedApp()?.app;
  if (!app) return;
  if (host.desktop) scheduleThumbnail('');
  else if (file.moDraft) bind(doc, file.moDraft);
  else await remember(app, file.name, file, doc, { keepDraft: true });
}

async function remember(
  app: AppId,
  name: string,
  file: Blob,
  doc: object,
  { keepDraft }: { keepDraft: boolean },
): Promise<void> {
  try {
    const before = keys.get(doc);
    const key = await recent.put(app, name, file, keepDraft);
    if (!key) return;
    if (before && before !== key && !keepDraft) {
      boundKeys.delete(before);
      await recent.discardDraft(before);
    }
    bind(doc, key);
    scheduleThumbnail(key);
  } catch (error) {
    console.error('recent files:', error);
  }
}

/** The app reports that a document was saved. What the user has typed since is a change of its own. */
export async function saved(name: string, file: Blob, doc: object): Promise<void> {
  const attached = attachedApp();
  if (!attached) return;
  const watch = watchOf(doc);
  clearTimeout(watch.timer);
  watch.since = null;
  watch.last = Date.now();
  if (attached.hooks.isDirty?.(doc)) changed(doc);
  if (host.desktop) scheduleThumbnail('');
  else await remember(attached.app, name, file, doc, { keepDraft: false });
}

/** The app reports every change of a document. An embedding page listens here instead. */
export const changed = replaceable((doc: object): void => {
  if (doc) counts.set(doc, changeCount(doc) + 1);
  if (!doc || !attachedApp()?.hooks.snapshot) return;
  const watch = watchOf(doc);
  const now = Date.now();
  watch.since ??= now;
  clearTimeout(watch.timer);
  const due = Math.min(Math.max(now + QUIET_MS, watch.last + watch.gap), watch.since + watch.gap);
  watch.timer = setTimeout(() => void autosave(doc), Math.max(0, due - now));
});

export function changeCount(doc: object): number {
  return counts.get(doc) ?? 0;
}

async function autosave(doc: object): Promise<void> {
  const attached = attachedApp();
  const watch = watchOf(doc);
  watch.since = null;
  if (!attached || attached.hooks.isDirty?.(doc) === false || attached.hooks.autosave?.() === false) return;
  watch.last = Date.now();
  try {
    const started = performance.now();
    const snapshot = await attached.hooks.snapshot?.(doc);
    if (!snapshot) return;
    const took = performance.now() - started;
    const forSize = (GAP_MS_PER_MB * snapshot.size) / (1024 * 1024);
    watch.gap = Math.max(SHORTEST_GAP_MS, forSize, took * GAP_PER_SNAPSHOT_TIME);
    if (attached.hooks.isDirty?.(doc) === false) return;
    const info = attached.hooks.docInfo?.(doc) ?? { name: t('Untitled') };
    if (snapshot.size > LARGEST) tellTooBig(watch, info.name);
    else await keepDraft(attached.app, doc, snapshot, info);
  } catch (error) {
    // The draft kept last stays, and the next change tries again.
    console.error('autosave:', error);
  }
}

function tellTooBig(watch: Watch, name: string): void {
  if (watch.toldTooBig) return;
  watch.toldTooBig = true;
  const text = "“{0}” is over 50 MB, so its changes aren't kept for recovery after a crash. Save it to keep them.";
  toast(t(text, name), 10_000);
}

async function keepDraft(
  app: AppId,
  doc: object,
  snapshot: Blob,
  info: { name: string; draftName?: string; lossState?: unknown },
): Promise<void> {
  if (host.desktop) {
    await host.desktop.send('host_set_draft', await draftPayload(snapshot, info));
    scheduleThumbnail('');
    return;
  }
  const key = keys.get(doc) ?? `${app}:~${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;
  bind(doc, key);
  await recent.setDraft(key, app, info, snapshot);
  const { current } = attachedApp()?.hooks ?? {};
  if (!current || current() === doc) scheduleThumbnail(key);
}

/** The length of a JSON header, the header, and the snapshot. */
async function draftPayload(snapshot: Blob, { name, draftName, lossState }: object & Record<string, unknown>) {
  const header = new TextEncoder().encode(JSON.stringify({ name, draftName, lossState }));
  const payload = new Uint8Array(4 + header.length + snapshot.size);
  new DataView(payload.buffer).setUint32(0, header.length, true);
  payload.set(header, 4);
  payload.set(new Uint8Array(await snapshot.arrayBuffer()), 4 + header.length);
  return payload;
}

/** The user has given a document up, and with it the draft. */
export async function discard(doc: object | null | undefined): Promise<void> {
  if (!doc) return;
  clearTimeout(watches.get(doc)?.timer);
  watches.delete(doc);
  const key = keys.get(doc);
  keys.delete(doc);
  if (key) boundKeys.delete(key);
  try {
    if (host.desktop) await host.desktop.send('host_clear_draft');
    else if (key) await recent.discardDraft(key);
  } catch {
    // A draft that outlives its document is offered once more, which does no harm.
  }
}

function scheduleThumbnail(key: string): void {
  setTimeout(() => void keepThumbnail(key), THUMBNAIL_DELAY_MS);
}

async function keepThumbnail(key: string): Promise<void> {
  try {
    const picture = await thumbnail();
    if (!picture) return;
    if (host.desktop) await host.desktop.send('host_set_preview', new Uint8Array(await picture.arrayBuffer()));
    else await recent.setThumb(key, picture);
  } catch (error) {
    console.error('thumbnail:', error);
  }
}
