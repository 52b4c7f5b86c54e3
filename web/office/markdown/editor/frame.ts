import { loadHeadElement } from '../../../widgets/library-loader.ts';
import { loadFramePage, loadWhenServed, MOST_ATTEMPTS } from '../../../widgets/server-back.ts';
import { officeHost, officeUrl } from '../../config.ts';
import { closeMenuByEscape } from '../../hosting/frame.ts';
import { resolveAssetUrl } from '../assets.ts';
import type { MarkdownView } from '../look.ts';
import { isPaper } from '../look.ts';
import type { PageLayout } from '../page-layout.ts';
import { libraryLang } from '../render-options.ts';
import { applyEditorWhitespace } from './whitespace-keys.ts';

// The editor library styles and listens to the document it stands in, so it gets one to itself.

export type FrameWindow = Window & typeof globalThis;

export interface EditorFrame {
  win: FrameWindow;
  document: Document;
  /** The element that the library fills. */
  mount: HTMLElement;
}

const PAGE_VARS = ['width', 'height', 'padding', 'pt', 'pr', 'pb', 'pl'].map((name) => `--omd-page-${name}` as const);

export async function loadEditorFrame(frame: HTMLIFrameElement | null, baseHref: string): Promise<EditorFrame> {
  if (!frame) throw new Error('editor iframe missing');
  await loadFramePage(frame, resolveAssetUrl(baseHref, officeUrl('styles/editor-frame.html')));
  const win = frame.contentWindow as FrameWindow | null;
  const mount = frame.contentDocument?.getElementById('editor-mount');
  if (!win || !mount || !frame.contentDocument) throw new Error('editor iframe failed to load');
  await loadWhenServed(() => loadWords(mount.ownerDocument, baseHref), { attempts: MOST_ATTEMPTS });
  return { win, document: mount.ownerDocument, mount };
}

/** The library would ask for its words only once, and never begin without them. */
function loadWords(frame: Document, baseHref: string): Promise<void> {
  const lang = libraryLang(officeHost().lang?.());
  const src = resolveAssetUrl(baseHref, officeUrl(`markdown/dist/js/i18n/${lang}.js`));
  const script = Object.assign(frame.createElement('script'), { id: `vditorI18nScript${lang}`, src });
  return loadHeadElement(script, "The editor's words could not be loaded");
}

interface FrameLook {
  view: MarkdownView;
  page: PageLayout | null;
  toolbarVisible: boolean;
  /** Further classes of the editor's root. */
  states: Record<string, boolean>;
}

/** Carries the page's design tokens into the frame, with the layout and the paper. */
export function syncEditorFrameTheme(frame: Document, source: Element, look: FrameLook): void {
  const root = frame.getElementById('editor-root');
  if (!root) return;
  const { view, toolbarVisible, states } = look;
  const page = isPaper(view.contentTheme) ? look.page : null;
  const tokens = getComputedStyle(source);
  const { style } = frame.documentElement;
  for (const name of tokens) {
    const value = tokens.getPropertyValue(name);
    // Each one that is set has the whole document styled anew.
    if (name.startsWith('--') && value !== style.getPropertyValue(name)) style.setProperty(name, value);
  }
  const classes = [
    'omd omd-skin omd-editor',
    `omd-theme-${view.contentTheme} omd-ui-${view.ui} omd-skin-${view.skin}`,
    page && 'omd-page',
    !toolbarVisible && 'omd-toolbar-hidden',
    root.classList.contains('omd-block-single') && 'omd-block-single',
    ...Object.entries(states).map(([name, isOn]) => isOn && name),
  ];
  const className = classes.filter(Boolean).join(' ');
  if (root.className !== className) root.className = className;
  for (const name of PAGE_VARS) {
    if (page) root.style.setProperty(name, page.style[name] ?? '');
    else root.style.removeProperty(name);
  }
  frame.documentElement.dataset.theme = view.ui === 'dark' ? 'dark' : 'light';
}

/**
 * Lets the page hear of presses and shortcuts in the frame, as if they had landed on the frame element. A shortcut that
 * the page takes is not the editor's.
 */
export function bindEditorFrameBridge(frame: HTMLIFrameElement, onScroll?: () => void): () => void {
  const doc = frame.contentDocument;
  const host = frame.ownerDocument.defaultView;
  if (!doc || !host) return () => {};
  const released = new AbortController();
  const capture = { capture: true, signal: released.signal };
  doc.addEventListener(
    'pointerdown',
    () => {
      frame.focus();
      frame.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }));
    },
    capture,
  );
  doc.addEventListener('keydown', closeMenuByEscape, capture);
  doc.addEventListener(
    'keydown',
    (event) => {
      const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
      if (key !== 'Escape' && !ctrlKey && !metaKey && !altKey) return;
      const init = { key, code, ctrlKey, metaKey, altKey, shiftKey, bubbles: true, cancelable: true };
      if (host.dispatchEvent(new KeyboardEvent('keydown', init))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    capture,
  );
  doc.addEventListener('keydown', (event) => void applyEditorWhitespace(event), { signal: released.signal });
  if (onScroll) doc.addEventListener('scroll', onScroll, capture);
  return () => released.abort();
}
