import { startAssistant } from '../assistant/assistant.ts';
import { Scout } from '../assistant/scout.ts';
import type { OfficePage } from '../contract.ts';
import type { AnyPage } from '../contract/frame.ts';
import { bus } from '../core/bus.ts';
import { $ } from '../core/dom.ts';
import { FONT_LIST, fontStack, SIZE_LIST } from '../core/fonts.ts';
import { APP_ID, APP_NAME } from '../core/page-identity.ts';
import { buildPDF } from '../core/pdf.ts';
import { exposed } from '../core/replaceable.ts';
import { store } from '../core/store.ts';
import { startEmbedding } from '../embedding/adapter.ts';
import { saveFile } from '../files/save.ts';
import { GETTING_STARTED } from '../help/getting-started.ts';
import { autocorrect } from '../proofing/autocorrect.ts';
import { lex } from '../proofing/lexicon.ts';
import { spell } from '../proofing/spelling.ts';
import { createKeyTips } from '../ribbon/key-tips.ts';
import { hasRibbonLayout, ribbonControls } from '../ribbon/ribbon.ts';
import { createCommandSearch } from '../search/search-box.ts';
import { startToolkit, ui } from '../ui/toolkit.ts';
import { documentModules } from './document-modules.ts';
import { i18n, N, t } from './i18n.ts';
import { builders, library } from './library.ts';
import { localFonts } from './local-fonts.ts';
import { startSuite } from './suite.ts';
import { VERSION } from './versions.ts';

/** What an app adds to the page's `L`. */
export type AppMembers<Page extends AnyPage> = Omit<Page, keyof OfficePage> & Pick<Page, 'ribbonSpec'>;

/** An element that the app's own page has. */
export function element<E extends HTMLElement = HTMLElement>(id: string): E {
  const found = $<E>(`#${id}`);
  if (!found) throw new Error(`The page has no ${id}`);
  return found;
}

/**
 * Makes the page's two globals and starts what every page does by itself. The app's members come with their getters, so
 * that one which stands for the current document stays current.
 */
export function startOfficePage<Page extends AnyPage>(members: AppMembers<Page>): Page {
  const settings = { APP_ID, APP: APP_NAME, VERSION, bus, store, ui, FONT_LIST, SIZE_LIST, N, t };
  const common = { ...library, ...settings, ...documentModules(i18n.lang), lex, spell, autocorrect, Scout };
  Object.defineProperties(ui, Object.getOwnPropertyDescriptors(builders));
  const page = Object.defineProperties(common, {
    ...Object.getOwnPropertyDescriptors(exposed({ saveFile, fontStack, buildPDF })),
    ...Object.getOwnPropertyDescriptors(members),
  }) as unknown as Page;
  page.app.FONTS ??= localFonts.list;
  Object.assign(window, { L: page });
  startCommandBars(page);
  startSuite();
  startToolkit();
  page.assistant = startAssistant();
  startEmbedding(i18n);
  void i18n.ready.then(() => i18n.translateTree(document.documentElement));
  return page;
}

/** The ribbon, its keys and the search, which every page builds from what its app says of its commands. */
function startCommandBars(page: AnyPage): void {
  const spec = () => page.ribbonSpec();
  Object.assign(ui, createCommandSearch(spec));
  const controls = ribbonControls(spec, ui.searchBox);
  page.ribbonUI = controls;
  ui.barKeys = createKeyTips(() => controls.ribbon);
  $('.menurow')?.append(ui.searchBox());
  controls.init();
  showToolsInPane(page);
}

/** Without a ribbon, the pane to begin with gives way to the tools for what is selected, and comes back afterwards. */
function showToolsInPane({ panes, ribbonSpec, ribbonUI }: AnyPage): void {
  // A page without panes has nothing to show them in.
  const task = (panes as AnyPage['panes'] | undefined)?.task;
  if (!task) return;
  const sets = Object.fromEntries((ribbonSpec().contextual ?? []).map(({ id }) => [id, true as const]));
  const isOurs = () => task.current === GETTING_STARTED || task.current?.startsWith('tools-') === true;
  ribbonUI.follow({ task, sets, on: () => !hasRibbonLayout() && isOurs() });
}
