/** What the pack takes from the page that embeds it. It does without whatever is missing. */
export interface OfficeHost {
  /** An icon's SVG markup. */
  icon?: (name: string) => string;
  loadCss?: (url: string) => Promise<void>;
  /** The language of the interface, read anew whenever it is needed. */
  lang?: () => string;
  t?: (key: string, vars?: Readonly<Record<string, unknown>>) => string;
  /** Stores a file in the workspace. */
  upload?: (file: File) => Promise<{ path: string }>;
  /** The address of a workspace file. */
  fileUrl?: (path: string) => string;
  /** Draws a Mermaid diagram; rejects when that can't be done. */
  diagram?: (source: string, dark: boolean) => Promise<Node>;
  /** The server that draws PlantUML diagrams; empty without one. */
  plantumlServer?: () => string;
  /** Opens an app's window. */
  open?: (appId: string, options?: Record<string, unknown>) => unknown;
}

let root = 'lib/ostrel-office/';
const current: OfficeHost = {};

/** `base` is the pack's folder, relative to the page. Whatever is left out keeps its value. */
export function configureOffice({ base, ...host }: OfficeHost & { base?: string } = {}): void {
  if (base) root = base.endsWith('/') ? base : `${base}/`;
  Object.assign(current, Object.fromEntries(Object.entries(host).filter(([, member]) => typeof member === 'function')));
}

export function officeHost(): Readonly<OfficeHost> {
  return current;
}

/** The address of one of the pack's files, relative to the page. */
export function officeUrl(rel = ''): string {
  return root + rel.replace(/^\//, '');
}

/** The same address made absolute, for users that do not resolve it against the page. */
export function pageUrl(rel = ''): string {
  return typeof document === 'undefined' ? officeUrl(rel) : new URL(officeUrl(rel), document.baseURI).href;
}

export function icon(name: string): string {
  return current.icon?.(name) || '';
}

export async function loadCss(url: string): Promise<void> {
  await current.loadCss?.(url);
}
