import { attachWhenReady, type CommandHost, type ToolbarState } from './command-host.ts';

/** The editor library's own button for a command. */
const MD_TYPE: Readonly<Record<string, string>> = {
  'fmt-bold': 'bold',
  'fmt-italic': 'italic',
  'fmt-strike': 'strike',
  'fmt-code': 'inline-code',
  'fmt-list': 'list',
  'fmt-quote': 'quote',
  'fmt-ordered': 'ordered-list',
  'fmt-check': 'check',
  'fmt-table': 'table',
  'fmt-upload': 'upload',
  'fmt-code-block': 'code',
  'fmt-line': 'line',
  'fmt-outline': 'outline',
  'fmt-fullscreen': 'fullscreen',
  undo: 'undo',
  redo: 'redo',
};

const MD_FILE_MENU = new Set(['exportPDF', 'history', 'saveAs', 'find']);

/** About four seconds. */
const HOOK_RETRIES = 80;

const CURRENT = 'vditor-menu--current';
const DISABLED = 'vditor-menu--disabled';
/** What the editor draws for code, formulas and diagrams, in which headings and bold text mean nothing. */
const BLOCK_WIDGET = '.vditor-wysiwyg__block, .vditor-ir__node[data-type$="-block"], .vditor-sv__marker--pre';
const SURFACE = '.vditor-reset[contenteditable]';

/** What the editor adds to the host; it can do without any of it. */
export interface MarkdownHostExtras {
  /** The app's own handling of a command; true says that it was handled. */
  exec?: (id: string, arg?: string) => unknown;
  /** Runs a format command by name, and tells whether it acted. */
  formatCommand?: (name: string) => boolean;
  visible?: (id: string) => boolean;
  state?: () => ToolbarState;
  subscribe?: (callback: () => void) => () => void;
  /** The editor's tests of what the selection allows. */
  selectionInHeading?: (page: Document) => boolean;
  inlineCodeEnabled?: (page: Document) => boolean;
  quoteEnabled?: (page: Document) => boolean;
}

/** Whether a Markdown document offers a file command: those in the app's list, or all where it handles commands. */
export function markdownFileCommandVisible(
  id: string,
  { exec, menu }: { exec?: unknown; menu?: readonly string[] | null },
): boolean {
  return !MD_FILE_MENU.has(id) || (menu ? menu.includes(id) : !!exec);
}

function anchorOf(page: Document | null | undefined): Element | null {
  const anchor = page?.getSelection()?.anchorNode;
  return anchor?.nodeType === 1 ? (anchor as Element) : (anchor?.parentElement ?? null);
}

function isBlocked(heading: Element): boolean {
  const pre = heading.closest('pre');
  return !!heading.closest(BLOCK_WIDGET) || (!!pre && !pre.matches(SURFACE));
}

function isBoldInHeading(page: Document): boolean {
  const bold = anchorOf(page)?.closest('b, strong');
  const heading = bold?.closest('h1, h2, h3, h4, h5, h6');
  return !!heading && !isBlocked(heading);
}

/** The library marks its button, or the element inside it. */
function isMarked(page: Document, type: string, mark: string): boolean | undefined {
  const button = page.querySelector(`.vditor-toolbar [data-type="${type}"]`);
  return button ? [button, button.firstElementChild].some((element) => element?.classList.contains(mark)) : undefined;
}

/** The command host of a Markdown document, whose editor runs in a frame with its own toolbar out of sight. */
export function createMarkdownHost(
  getDoc: () => Document | null | undefined,
  extras: MarkdownHostExtras = {},
): CommandHost {
  const format = (name: string) => extras.formatCommand?.(name) ?? false;

  return {
    exec(id, arg = '') {
      if (extras.exec?.(id, arg) === true) return true;
      return format(id === 'style' ? `fmt-${arg || 'body'}` : id);
    },
    visible: (id) => extras.visible?.(id) !== false,
    checked(id) {
      const page = getDoc();
      const type = MD_TYPE[id];
      if (!page || !type) return false;
      return (id === 'fmt-bold' && isBoldInHeading(page)) || isMarked(page, type, CURRENT) === true;
    },
    enabled(id) {
      const page = getDoc();
      if (!page) return true;
      if (id === 'fmt-bold') return !extras.selectionInHeading?.(page);
      if (id === 'fmt-code') return extras.inlineCodeEnabled?.(page) ?? true;
      if (id === 'fmt-quote') return extras.quoteEnabled?.(page) ?? true;
      if (id !== 'undo' && id !== 'redo') return true;
      return page.queryCommandEnabled(id) || isMarked(page, id, DISABLED) === false;
    },
    state() {
      const state = { font: '', size: '', style: '', ...extras.state?.() };
      const heading = state.style ? null : anchorOf(getDoc())?.closest('h1, h2, h3, h4, h5, h6');
      if (heading && /^h[1-4]$/i.test(heading.tagName)) state.style = heading.tagName.toLowerCase();
      return state;
    },
    subscribe(callback) {
      const leave = extras.subscribe?.(callback);
      const unhook = attachWhenReady(() => hook(getDoc(), callback), HOOK_RETRIES);
      return () => {
        leave?.();
        unhook();
      };
    },
  };
}

/** Follows the editor's page once its toolbar is there. */
function hook(page: Document | null | undefined, callback: () => void): (() => void) | undefined {
  if (!page?.querySelector('.vditor-toolbar [data-type="undo"]')) return undefined;
  const types = new Set(Object.values(MD_TYPE));
  const marks = new MutationObserver(callback);
  for (const button of page.querySelectorAll<HTMLElement>('.vditor-toolbar [data-type]')) {
    if (!types.has(button.dataset.type ?? '')) continue;
    for (const element of [button, button.firstElementChild]) {
      if (element) marks.observe(element, { attributeFilter: ['class'] });
    }
  }
  page.addEventListener('input', callback, true);
  page.addEventListener('selectionchange', callback);
  callback();
  return () => {
    marks.disconnect();
    page.removeEventListener('input', callback, true);
    page.removeEventListener('selectionchange', callback);
  };
}
