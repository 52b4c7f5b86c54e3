// Where a directory lies, as the picker's side list and breadcrumbs show it.

import { type MessageKey, t } from '../../../core/i18n/translate.ts';
import {
  PICK_COMPUTER,
  PICK_HOME,
  PICK_OSTREL,
  pickIsAbsolute,
  pickJoin,
  pickNormPath,
} from '../../../services/dialogs/pick-paths.ts';
import type { IconName } from '../../../widgets/icons/icons.ts';

export interface Place {
  icon: IconName;
  label: MessageKey;
  path: string;
  /** The server takes writes there. */
  writable: boolean;
}

export interface Crumb {
  label: string;
  path: string;
}

const WORKSPACE: Place = { icon: 'folderOpen', label: 'pickWorkspace', path: '.', writable: true };
const HOME: Place = { icon: 'home', label: 'pickHome', path: PICK_HOME, writable: false };
const DATA_HOME: Place = { icon: 'database', label: 'pickOstrel', path: PICK_OSTREL, writable: true };
const COMPUTER: Place = { icon: 'monitor', label: 'pickComputer', path: PICK_COMPUTER, writable: false };

export const PLACES = [WORKSPACE, HOME, DATA_HOME, COMPUTER];

const CRUMBS_AT_END = 3;

const isAtOrBelow = (path: string, top: string) => top !== '' && `${path}/`.startsWith(`${top}/`);

/** `home` is the absolute path of the user's home, or empty while that is unknown. */
export function placeOf(cwd: string, home: string): Place {
  if (isAtOrBelow(cwd, PICK_OSTREL)) return DATA_HOME;
  if (isAtOrBelow(cwd, home)) return HOME;
  return cwd === PICK_COMPUTER || pickIsAbsolute(cwd) ? COMPUTER : WORKSPACE;
}

/** A long trail keeps its first crumb and its last three. The "…" between them leads to the deepest hidden one. */
export function crumbsOf(directory: string, home: string): Crumb[] {
  const cwd = pickNormPath(directory);
  const place = placeOf(cwd, home);
  const top: Crumb = { label: t(place.label), path: place === HOME ? home : place.path };
  const below = isAtOrBelow(cwd, top.path) ? cwd.slice(top.path.length) : cwd;

  let { path } = top;
  const trail = below
    .split('/')
    .filter(Boolean)
    .map((label) => ({ label, path: (path = pickJoin(path, label)) }));
  const hidden = trail.at(-CRUMBS_AT_END - 1);
  return hidden ? [top, { ...hidden, label: '…' }, ...trail.slice(-CRUMBS_AT_END)] : [top, ...trail];
}
