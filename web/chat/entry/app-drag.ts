import { FALLBACK_EMOJI, isSystemOsApp, remoteAppEntry } from '../../core/apps/catalogue.ts';
import { findApp } from '../../core/store.ts';
import { type AppDragPayload, OSTREL_APP_MIME } from './drag-payloads.ts';

type AppLook = Partial<Pick<AppDragPayload, 'title' | 'icon' | 'logoUrl' | 'svgIcon' | 'svgTint'>>;

/** A desktop icon, or a dock entry, which names its app in `app`. */
export type AppTile = AppLook & { key?: string; app?: { key: string; title?: string } | null };

export function buildAppDragPayload(tile: AppTile): AppDragPayload {
  const key = tile.app?.key ?? tile.key ?? '';
  const current = currentFacts(key);
  return {
    key,
    title: current.title || tile.app?.title || tile.title || key,
    description: current.description ?? '',
    dir: current.dir ?? '',
    version: current.version ?? '',
    kind: current.kind,
    ...lookOf(current, tile),
  };
}

/** Writes an app into a drag. Desktop folders and file shortcuts are no apps, and give null. */
export function setAppDragData(transfer: DataTransfer | null | undefined, tile: AppTile | null | undefined) {
  const payload = transfer && tile ? buildAppDragPayload(tile) : null;
  if (!payload?.key || /^(?:folder|file):/.test(payload.key)) return null;
  try {
    transfer?.setData(OSTREL_APP_MIME, JSON.stringify(payload));
  } catch {
    // Some web views refuse types of one's own; the key still travels as plain text.
  }
  transfer?.setData('text/plain', payload.key);
  return payload;
}

/** Completes the chip of a stored message, which knows only the app's key, title and directory. */
export function resolveAppChip(chip: Partial<AppDragPayload> | null | undefined): Partial<AppDragPayload> | null {
  if (!chip?.key) return chip ?? null;
  const current = currentFacts(chip.key);
  return {
    key: chip.key,
    title: chip.title || current.title || chip.key,
    description: chip.description || current.description || '',
    dir: (chip.dir !== '-' && chip.dir) || current.dir || '',
    version: chip.version || current.version || '',
    kind: chip.kind || current.kind,
    ...lookOf(current, chip),
  };
}

function currentFacts(key: string): Partial<AppDragPayload> & Pick<AppDragPayload, 'kind'> {
  const app = findApp(key);
  if (!app) return { kind: 'builtin' };
  const { description, dir, version } = app;
  return { ...remoteAppEntry(app), description, dir, version, kind: isSystemOsApp(key) ? 'builtin' : 'user' };
}

function lookOf(current: AppLook, given: AppLook) {
  return {
    logoUrl: current.logoUrl || given.logoUrl || '',
    icon: current.icon || given.icon || FALLBACK_EMOJI,
    svgIcon: current.svgIcon || given.svgIcon || '',
    svgTint: current.svgTint || given.svgTint || '',
  };
}
