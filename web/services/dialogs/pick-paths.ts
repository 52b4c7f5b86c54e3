// Paths as the server's file API writes them: "." is the workspace, a relative path lies inside it, and "/" is the
// separator everywhere.

/** The product's data home. */
export const PICK_OSTREL = '~/.ostrel';
export const PICK_HOME = '~';
/** A virtual directory above all others: the drives on Windows, the entries of "/" elsewhere. */
export const PICK_COMPUTER = '@computer';

const TOPS = ['.', PICK_COMPUTER, PICK_OSTREL];
const DRIVE = /^[a-z]:$/i;
const ROOT = /^(?:[a-z]:)?\/$/i;

export function pickIsAbsolute(path: string): boolean {
  return /^(?:\/|[a-z]:)/i.test(path);
}

/** The path with "/" as its separator, and none at the end unless it is a root. */
export function pickNormPath(path: string | null | undefined): string {
  if (!path) return '.';
  const segments = path.split(/[/\\]/);
  const bare = segments.slice(0, segments.findLastIndex(Boolean) + 1).join('/');
  return bare === '' || DRIVE.test(bare) ? `${bare}/` : bare;
}

export function pickJoin(base: string, name: string): string {
  const dir = pickNormPath(base);
  if (dir === PICK_COMPUTER) return DRIVE.test(name) ? `${name}/` : `/${name}`;
  if (dir === '.') return name;
  return ROOT.test(dir) ? dir + name : `${dir}/${name}`;
}

/** The directory above, or null at the top of the workspace, the data home or the computer. */
export function pickParent(path: string): string | null {
  const child = pickNormPath(path);
  if (TOPS.includes(child)) return null;
  if (ROOT.test(child)) return PICK_COMPUTER;
  return pickNormPath(child.slice(0, child.lastIndexOf('/') + 1));
}

export function pickBasename(path: string): string {
  const whole = pickNormPath(path);
  return TOPS.includes(whole) ? whole : whole.slice(whole.lastIndexOf('/') + 1) || whole;
}

/** The extensions that a filter such as ".txt, md" names, or null when it lets everything through. */
export function pickParseAccept(accept: string | null | undefined): string[] | null {
  const pieces = accept?.toLowerCase().match(/[^\s,]+/g);
  return pieces?.map((piece) => (piece.startsWith('.') ? piece : `.${piece}`)) ?? null;
}

export function pickAcceptMatch(name: string, extensions: readonly string[] | null): boolean {
  return extensions?.some((extension) => name.toLowerCase().endsWith(extension)) ?? true;
}

/** Whether saving under `name` would replace a file of this listing. */
export function pickSaveEntryExists(entries: readonly { name: string; dir?: boolean }[], name: string): boolean {
  return entries.some((entry) => !entry.dir && entry.name === name.trim());
}

/** The server takes writes only inside the workspace and the data home. */
export function pickIsWritableRoot(path: string): boolean {
  const dir = pickNormPath(path);
  return dir !== PICK_COMPUTER && !pickIsAbsolute(dir);
}
