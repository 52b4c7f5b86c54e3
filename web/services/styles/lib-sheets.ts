import { loadHeadElement } from '../../widgets/library-loader.ts';

/** The sheets of the libraries loaded so far; an app adopts them when it mounts. */
export const libSheets: CSSStyleSheet[] = [];

/** The shadow roots of the mounted apps; a library's sheet reaches them when it arrives. */
export const appShadowRoots = new Set<ShadowRoot>();

/** Gives a library's CSS to every app, those mounted now and those mounted later. */
export function shareLibCss(css: string): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  libSheets.push(sheet);
  for (const root of appShadowRoots) root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];
}

/** Loads a library's style sheet. It is linked to the document too, as font faces count only there. */
export async function loadLibCss(url: string): Promise<void> {
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: url });
  await loadHeadElement(link, `lib css ${url} load failed`);
  const response = await fetch(url);
  if (!response.ok) throw new Error(`lib css ${url}: ${response.status}`);
  shareLibCss(await response.text());
}
