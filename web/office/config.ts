/** What the pack takes from the page that embeds it. */
export interface OfficeConfig {
  /** The pack's folder, relative to the page. */
  base?: string;
  icon?: (name: string) => string;
  loadCss?: (url: string) => Promise<void>;
}

const state: { root: string } & Omit<OfficeConfig, 'base'> = { root: 'lib/ostrel-office/' };

/** Whatever is left out keeps its value. */
export function configureOffice(config: OfficeConfig = {}): void {
  if (config.base) state.root = config.base.endsWith('/') ? config.base : `${config.base}/`;
  if (typeof config.icon === 'function') state.icon = config.icon;
  if (typeof config.loadCss === 'function') state.loadCss = config.loadCss;
}

/** The address of one of the pack's files, relative to the page. */
export function officeUrl(rel = ''): string {
  return state.root + rel.replace(/^\//, '');
}

/** The same address made absolute, for users that do not resolve it against the page. */
export function pageUrl(rel = ''): string {
  return typeof document === 'undefined' ? officeUrl(rel) : new URL(officeUrl(rel), document.baseURI).href;
}

export function icon(name: string): string {
  return state.icon?.(name) || '';
}

export async function loadCss(url: string): Promise<void> {
  await state.loadCss?.(url);
}
