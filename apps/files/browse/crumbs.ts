/*
 * Turns a folder's path into a trail of labelled steps, each with a full path of its own, and cuts
 * a long trail down to its ends.
 */
import { isAbsBrowserPath, splitBrowserPath } from '../../../src/common/browser-path.ts';
import { COMPUTER_ROOT, DATA_ROOT } from '../../../src/common/file-api.ts';
import type { Text } from '../texts/texts.ts';

const CRUMB_COLLAPSE_AT = 5;

/** A step of the way to the folder. */
export interface Crumb {
  label: string;
  path: string;
}

function buildAbsCrumbs(cwd: string, t: Text): Crumb[] {
  const top = { label: t('computer'), path: COMPUTER_ROOT };
  if (!isAbsBrowserPath(cwd)) return [top];
  const unix = cwd.startsWith('/');
  const segments = splitBrowserPath(cwd);
  const below = segments.map((label, at) => {
    const path = (unix ? '/' : '') + segments.slice(0, at + 1).join('/');
    // The first segment of a path without a leading slash, such as C:, keeps a slash at its end:
    // C:/, then C:/Users.
    return { label, path: !unix && at === 0 ? `${path}/` : path };
  });
  return cwd === '/' ? [top, { label: '/', path: '/' }] : [top, ...below];
}

export function crumbsOf(cwd: string, t: Text): Crumb[] {
  if (cwd === COMPUTER_ROOT || isAbsBrowserPath(cwd)) return buildAbsCrumbs(cwd, t);
  // The slash added to both sides lets the data root itself match, but not a sibling whose name
  // merely begins like it.
  const inData = `${cwd}/`.startsWith(`${DATA_ROOT}/`);
  const root = inData ? { label: t('dataDir'), path: DATA_ROOT } : { label: t('root'), path: '.' };
  const segments = splitBrowserPath(inData ? cwd.slice(DATA_ROOT.length + 1) : cwd);
  const prefix = inData ? `${DATA_ROOT}/` : '';
  return [root, ...segments.map((label, at) => ({ label, path: prefix + segments.slice(0, at + 1).join('/') }))];
}

/** A long trail shows its ends, and hides the middle. */
export function collapse(crumbs: readonly Crumb[]): { shown: readonly Crumb[]; hidden: readonly Crumb[] } {
  if (crumbs.length <= CRUMB_COLLAPSE_AT) return { shown: crumbs, hidden: [] };
  // Six crumbs show the first, fifth and sixth and hide three; five are shown whole.
  return { shown: [crumbs[0]!, ...crumbs.slice(-2)], hidden: crumbs.slice(1, -2) };
}
