import type { AppId, SuiteApp } from '../contract.ts';

/** The order decides which app opens a name that two could. */
export const APPS: SuiteApp[] = [
  {
    id: 'wrennal',
    name: 'Wrennal',
    kind: 'Document',
    exts: ['docx', 'docm', 'dotx', 'dotm', 'doc', 'rtf', 'htm', 'html', 'txt', 'md', 'markdown', 'zip'],
  },
  {
    id: 'corvel',
    name: 'Corvel',
    kind: 'Spreadsheet',
    exts: ['xlsx', 'xlsm', 'xltx', 'xltm', 'xls', 'csv', 'tsv', 'prn', 'xml'],
  },
  {
    id: 'dovrin',
    name: 'Dovrin',
    kind: 'Presentation',
    exts: ['pptx', 'pptm', 'ppsx', 'ppsm', 'potx', 'potm', 'ppt'],
  },
];

/** Lower-case, without the dot; empty for a name that has none. */
export function extensionOf(name: string): string {
  return /\.([^./\\]*)$/.exec(name)?.[1]?.toLowerCase() ?? '';
}

export function appFor(name: string): AppId | null {
  const ext = extensionOf(name);
  return APPS.find((app) => app.exts.includes(ext))?.id ?? null;
}

/** What a file input accepts to offer everything that the suite opens. */
export function accept(): string {
  return APPS.flatMap((app) => app.exts.map((ext) => `.${ext}`)).join(',');
}

/** The folder above the page's own, in which the apps lie side by side. */
export function baseUrl(): string {
  return new URL('../', document.baseURI).href;
}

/** The address of an app's page. A parameter that is true stands alone. */
export function appUrl(app: AppId, params: Record<string, unknown> = {}): string {
  const query = Object.entries(params).map(([key, value]) =>
    value === true ? key : `${key}=${encodeURIComponent(String(value))}`,
  );
  return `${baseUrl()}${app}/${query.length > 0 ? `?${query.join('&')}` : ''}`;
}

export function setIcon(svg: string): void {
  const drawing = svg.includes('xmlns=') ? svg : svg.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"');
  let link = document.querySelector<HTMLLinkElement>('link[rel="icon"]');
  if (!link) {
    link = document.createElement('link');
    link.rel = 'icon';
    document.head.append(link);
  }
  link.type = 'image/svg+xml';
  link.href = `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}
