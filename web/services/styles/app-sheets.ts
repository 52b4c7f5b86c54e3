import { bus } from '../../core/bus.ts';

const CHROME = 'app-chrome.css';
const CONTROLS = 'app-base.css';
const UTILITIES = 'app-utils.css';
const CHAT_VIEW = 'chat_view.css';
const SESSION_HISTORY = 'session_hist.css';
const COMPOSER = 'composer_view.css';
const FILE_PREVIEW = 'components/preview/styles.css';

const OFFICE_STYLES = 'lib/ostrel-office/styles';
const LAYOUTS = ['paper', 'note', 'journal', 'official', 'halvorn'];
const MARKDOWN = [`${OFFICE_STYLES}/markdown.css`, ...LAYOUTS.map((name) => `${OFFICE_STYLES}/layouts/${name}.css`)];

/** The platform's own components look the same in every tier. */
const COMPONENTS = [CHAT_VIEW, SESSION_HISTORY, FILE_PREVIEW, COMPOSER, `${OFFICE_STYLES}/toolbar.css`];

export type CssTier = 'full' | 'minimal' | 'none';

const sheetCache = new Map<string, Promise<CSSStyleSheet>>();

/** A misspelt tier is the full one, so that a typo never leaves an app unstyled. */
export function normalizeCss(value?: string | null): CssTier {
  const tier = (value ?? '').trim().toLowerCase();
  return tier === 'minimal' || tier === 'none' ? tier : 'full';
}

/** The shared sheets that an app's manifest asks for, in the order in which they are adopted. */
export function appTierSheets(meta?: { cssTier?: string; cssUtils?: string } | null): Promise<CSSStyleSheet[]> {
  const files: Record<CssTier, string[]> = {
    none: COMPONENTS,
    minimal: [CHROME, ...COMPONENTS, UTILITIES],
    full: [CHROME, ...COMPONENTS, CONTROLS, ...(meta?.cssUtils === 'none' ? [] : [UTILITIES])],
  };
  return Promise.all([appSheets(files[normalizeCss(meta?.cssTier)]), markdownPlatformSheets()]).then((groups) =>
    groups.flat(),
  );
}

export function chromeAndBaseSheets(): Promise<CSSStyleSheet[]> {
  return appSheets([CHROME, CONTROLS]);
}

export function markdownPlatformSheets(): Promise<CSSStyleSheet[]> {
  return appSheets(MARKDOWN);
}

/** Gives the document the controls, and the chat's sheets for the chat pane that lives in the shell's own tree. */
export async function adoptPageSheets(): Promise<void> {
  const groups = [chromeAndBaseSheets(), appSheets([CHAT_VIEW, COMPOSER, SESSION_HISTORY])];
  await Promise.all(groups.map((group) => group.then((sheets) => document.adoptedStyleSheets.push(...sheets))));
}

/** One sheet object for the whole page, so that mounting an app parses no CSS but its own. */
export function appSheet(file: string): Promise<CSSStyleSheet> {
  const sheet = sheetCache.get(file) ?? loadAppSheet(file);
  sheetCache.set(file, sheet);
  return sheet;
}

function appSheets(files: string[]): Promise<CSSStyleSheet[]> {
  return Promise.all(files.map(appSheet));
}

async function loadAppSheet(file: string): Promise<CSSStyleSheet> {
  const sheet = new CSSStyleSheet();
  async function fill(): Promise<void> {
    const response = await fetch(new URL(file, document.baseURI));
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    sheet.replaceSync(await response.text());
  }
  try {
    await fill();
  } catch (error) {
    console.error(`[${file}]`, error);
    // Whatever has adopted the sheet by then gets its looks as soon as the server is back.
    const stop = bus.on('ws:open', () => void fill().then(stop, () => {}));
  }
  return sheet;
}
