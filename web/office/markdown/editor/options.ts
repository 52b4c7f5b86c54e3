/*
 * Turns the host's props, the current view and a set of callbacks into the one options object that
 * the editor library takes. The toolbar comes from the host or from the default list, with each
 * layout entry replaced by a menu of the known layouts; the upload button and the host's own
 * actions follow it. No state is kept between calls, so labels are looked up anew each time.
 */
import { officeHost } from '../../config.ts';
import type { EditorAssets } from '../assets.ts';
import { BUILTIN_CONTENT_THEMES, codeThemeFor, LAYOUT_THEMES, type MarkdownView } from '../look.ts';
import { readOutlineSide } from '../outline-side.ts';
import { libraryLang, markdownRenderOptions, MATH_OPTIONS } from '../render-options.ts';
import { hostText, inLanguage } from '../texts.ts';
import type { BlockAction, MarkdownEditorProps } from './contract.ts';
import type { OnAction } from './popover-menus.ts';
import { mountWysiwygActions } from './popover-rows.ts';

type ToolbarItem = string | { name: string; toolbar?: ToolbarItem[]; [option: string]: unknown };

/**
 * Split at single spaces, so each piece but the last must end in one: without it, the "|" after
 * "indent" and the next name would join to "|quote". A lone "|" becomes an item of its own.
 */
const WRITING_BUTTONS =
  'emoji headings bold italic strike | list ordered-list check outdent indent | ' +
  'quote line code inline-code insert-before insert-after | record table | undo redo | ' +
  'outline edit-mode preview fullscreen layout';
const EDITOR_TOOLBAR: readonly ToolbarItem[] = [
  ...WRITING_BUTTONS.split(' '),
  { name: 'more', toolbar: ['content-theme', 'code-theme', 'both', 'export', 'devtools', 'info', 'help'] },
];

const ACTION_ICON =
  '<svg width="16" height="16" viewBox="0 0 16 16"><circle cx="8" cy="8" r="2.5" fill="currentColor"/></svg>';
const LAYOUT_ICON =
  '<svg viewBox="0 0 32 32" style="fill: none; stroke: currentColor; stroke-width: 2.6"><path d="M6 3h20v26H6z"/>' +
  '<path d="M11 10h10M11 16h10M11 21h7"/></svg>';

/**
 * layoutLabels looks up each id of LAYOUT_THEMES here, so a new layout needs its key as well.
 */
const LAYOUT_KEYS = {
  note: 'mdThemeNote',
  journal: 'mdThemeJournal',
  official: 'mdThemeOfficial',
  halvorn: 'mdThemeHalvorn',
};
const SKIN_KEYS = {
  light: 'mdThemeLight',
  dark: 'mdThemeDark',
  wechat: 'mdThemeWechat',
  'ant-design': 'mdThemeAntDesign',
  'vscode-light': 'mdThemeVscodeLight',
  'vscode-dark': 'mdThemeVscodeDark',
  dracula: 'mdThemeDracula',
};

export function layoutLabels(): { id: string; label: string }[] {
  return LAYOUT_THEMES.map((id) => ({ id, label: hostText(LAYOUT_KEYS[id], id) }));
}

/** The menu of layouts; the component listens to its buttons. */
function layoutToolbarItem(): ToolbarItem {
  const click = () => {};
  return {
    name: 'layout',
    icon: LAYOUT_ICON,
    tip: hostText('mdLayout', inLanguage('排版', 'Layout')),
    click,
    toolbar: layoutLabels().map(({ id, label }) => ({ name: id, tip: label, icon: label, click })),
  };
}

function mapToolbar(items: readonly ToolbarItem[]): ToolbarItem[] {
  return items.map((item) => {
    // A host's toolbar may name the layout menu as a string or as an object; both give the same
    // menu, and other options of such an object are dropped.
    if (item === 'layout' || (typeof item === 'object' && item.name === 'layout')) return layoutToolbarItem();
    // Nested menus are mapped too, into copies, so that neither EDITOR_TOOLBAR nor the host's
    // objects are changed.
    return typeof item === 'object' && item.toolbar ? { ...item, toolbar: mapToolbar(item.toolbar) } : item;
  });
}

/** Delays and widths that make no sense give the default. */
export function previewDelay(value?: number | string): number {
  // Number('') and Number(null) are 0, which would pass as a delay, so both become NaN first. Thus
  // '250' gives 250 and 0 stays 0, while '', -5 and 'abc' give 300.
  const delay = value === '' || value === null ? Number.NaN : Number(value);
  return Number.isFinite(delay) && delay >= 0 ? delay : 300;
}

export function previewMaxWidth({ contentTheme }: Pick<MarkdownView, 'contentTheme'>, value?: number): number {
  // Undefined, 0, NaN, Infinity and negative widths fall through to the default, which depends on
  // the theme: 820 for 'note', 1200 for the others.
  return value && Number.isFinite(value) && value > 0 ? value : contentTheme === 'note' ? 820 : 1200;
}

interface EditorRequest extends EditorAssets {
  props: MarkdownEditorProps;
  view: MarkdownView;
  value: string;

  toolbarVisible: boolean;
  /**
   * A function, as is hideFormatPopover, because both are asked again whenever the library calls
   * customWysiwygToolbar; toolbarVisible is read just once, while the options are built.
   */
  blockActions: () => BlockAction[];
  hideFormatPopover: () => boolean;
  onBlockAction: OnAction;
  onAction: (name: string) => void;
  upload?: (files: File[]) => unknown;
  after: () => void;
  input: () => void;
}

/** How the editor library is set up for a document. */
export function buildEditorOptions(request: EditorRequest): Record<string, unknown> {
  const { props, view, cdn, skinPath, upload } = request;
  // A host's array replaces the default as a whole; an empty one leaves only the upload button and
  // the extra actions.
  const toolbar = mapToolbar(Array.isArray(props.toolbar) ? (props.toolbar as ToolbarItem[]) : EDITOR_TOOLBAR);
  // Actions with a blank name are left out. An empty tip or icon counts as missing, hence "||" and
  // not "??".
  const extra = (props.actions ?? [])
    .filter(({ name }) => name.trim())
    .map(({ name, tip, icon }) => ({
      name,
      tip: tip || name,
      icon: icon || ACTION_ICON,
      click: () => request.onAction(name),
    }));
  const skins = BUILTIN_CONTENT_THEMES.map((id) => [id, hostText(SKIN_KEYS[id], id)]);
  // Switches compared with "!== false" are on when the host leaves them out, those with "=== true"
  // are off. Without an upload handler, both the button and the upload options are absent.
  return {
    value: request.value,
    mode: view.mode,
    theme: view.ui,
    height: props.height || '100%',
    width: '100%',
    placeholder: props.placeholder ?? '',
    // Two documents would share what it keeps.
    cache: { enable: false },
    cdn,
    lang: libraryLang(officeHost().lang?.()),
    // The page of the frame loads them, as its policy allows no scripts within it.
    icon: '',
    toolbar: [...toolbar, ...(upload ? ['upload'] : []), ...extra],
    toolbarConfig: { hide: !request.toolbarVisible, pin: props.toolbarPin !== false },
    // The component has an outline of its own, which looks the same beside every document.
    outline: { enable: false, position: readOutlineSide(props.outlinePosition) },
    counter: { enable: props.counter !== false, type: 'markdown' },
    comment: { enable: props.comment === true },
    resize: { enable: props.resize === true },
    preview: {
      actions: [],
      delay: previewDelay(props.previewDelay),
      maxWidth: previewMaxWidth(view, props.previewMaxWidth),
      mode: 'both',
      theme: { current: view.skin, path: skinPath, list: Object.fromEntries(skins) },
      markdown: markdownRenderOptions({ view, ...props }),
      hljs: { enable: props.hljs !== false, lineNumber: false, style: codeThemeFor(view) },
      math: MATH_OPTIONS,
      render: { media: { enable: false } },
    },
    hint: { emojiPath: `${cdn}/dist/images/emoji` },
    link: { isOpen: false },
    image: { isPreview: false },
    ...(upload && { upload: { handler: upload, multiple: true } }),
    customWysiwygToolbar: (type: string, popover: HTMLElement) =>
      mountWysiwygActions(type, popover, {
        actions: request.blockActions(),
        onAction: request.onBlockAction,
        hideFormat: request.hideFormatPopover(),
      }),
    after: request.after,
    input: request.input,
  };
}
