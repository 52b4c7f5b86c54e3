import { FALLBACK_EMOJI } from '../../core/apps/catalogue.ts';
import { appPropsData } from '../../core/apps/properties.ts';
import { type AppDragPayload, OSTREL_APP_MIME } from './drag-payloads.ts';

type AppLook = Partial<Pick<AppDragPayload, 'title' | 'icon' | 'logoUrl' | 'svgIcon' | 'svgTint'>>;

/** A desktop icon, or a dock entry, which names its app in `app`. */
export type AppTile = AppLook & { key?: string; app?: { key: string; title?: string } | null };

export function buildAppDragPayload(tile: AppTile): AppDragPayload {
  const key = tile.app?.key ?? tile.key ?? '';
  const current = appPropsData({ ...tile, key, title: tile.app?.title || tile.title });
  return {
    key,
    title: current.title,
    description: current.description ?? '',
    dir: current.dir ?? '',
    version: current.version ?? '',
    kind: kindOf(current),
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
  const current = appPropsData({ ...chip, key: chip.key });
  return {
    key: chip.key,
    title: chip.title || current.title,
    description: chip.description || current.description || '',
    dir: (chip.dir !== '-' && chip.dir) || current.dir || '',
    version: chip.version || current.version || '',
    kind: chip.kind || kindOf(current),
    ...lookOf(current, chip),
  };
}

const kindOf = ({ kind }: { kind: string }) => (kind === 'builtin' ? kind : 'user');

function lookOf(current: AppLook, given: AppLook) {
  return {
    logoUrl: current.logoUrl || given.logoUrl || '',
    icon: current.icon || given.icon || FALLBACK_EMOJI,
    svgIcon: current.svgIcon || given.svgIcon || '',
    svgTint: current.svgTint || given.svgTint || '',
  };
}
