/** The layouts: a plain reading page, and three kinds of paper. */
export const LAYOUT_THEMES = ['note', 'journal', 'official', 'halvorn'] as const;
export type Layout = (typeof LAYOUT_THEMES)[number];

/** The skins of the editor library, which colour what a layout leaves to it. */
export const BUILTIN_CONTENT_THEMES = [
  'light',
  'dark',
  'wechat',
  'ant-design',
  'vscode-light',
  'vscode-dark',
  'dracula',
] as const;
export type Skin = (typeof BUILTIN_CONTENT_THEMES)[number];

export const PROFILE_NAMES = ['normal', 'journal', 'official'] as const;
export type Profile = (typeof PROFILE_NAMES)[number];

/** Split view, instant rendering, and writing in the rendered document. */
export const MODES = ['sv', 'ir', 'wysiwyg'] as const;
export type Mode = (typeof MODES)[number];

const MARKDOWN_PRESETS: Readonly<Record<string, { profile: Profile; contentTheme: Layout }>> = {
  note: { profile: 'normal', contentTheme: 'note' },
  journal: { profile: 'journal', contentTheme: 'journal' },
  official: { profile: 'official', contentTheme: 'official' },
  halvorn: { profile: 'official', contentTheme: 'halvorn' },
};

/** What a host may ask for; each text may be missing, empty or unknown. */
export interface LookRequest {
  preset?: string;
  profile?: string;
  contentTheme?: string;
  mode?: string;
  /** "dark", "light" or "classic"; anything else follows the shell. */
  uiTheme?: string;
  skin?: string;
  systemDark?: boolean;
}

export interface MarkdownView {
  profile: Profile;
  contentTheme: Layout;
  mode: Mode;
  ui: 'dark' | 'classic';
  skin: Skin;
}

/** An unknown layout or profile is the default one, also when a preset names another. */
export function resolveMarkdownView(request: LookRequest): MarkdownView {
  const preset = Object.hasOwn(MARKDOWN_PRESETS, request.preset ?? '') ? MARKDOWN_PRESETS[request.preset ?? ''] : null;
  const ui = resolveUiTheme(request.uiTheme, request.systemDark);
  return {
    profile: oneOf(PROFILE_NAMES, request.profile || preset?.profile) ?? 'normal',
    contentTheme: oneOf(LAYOUT_THEMES, request.contentTheme || preset?.contentTheme) ?? 'note',
    mode: oneOf(MODES, request.mode) ?? 'wysiwyg',
    ui,
    skin: oneOf(BUILTIN_CONTENT_THEMES, request.skin) ?? (ui === 'dark' ? 'dark' : 'light'),
  };
}

function resolveUiTheme(uiTheme?: string, systemDark = false): MarkdownView['ui'] {
  if (uiTheme === 'dark') return 'dark';
  if (uiTheme === 'light' || uiTheme === 'classic') return 'classic';
  return systemDark ? 'dark' : 'classic';
}

function oneOf<Name extends string>(names: readonly Name[], wanted?: string): Name | undefined {
  return names.find((name) => name === wanted);
}

export function isPaper(layout: Layout): boolean {
  return layout !== 'note';
}

type Ground = Pick<MarkdownView, 'ui' | 'contentTheme'>;

/** Whether the text stands on a dark ground. Paper is white in either theme. */
export function isOnDark({ ui, contentTheme }: Ground): boolean {
  return ui === 'dark' && !isPaper(contentTheme);
}

/** The colours of highlighted code. */
export function codeThemeFor(ground: Ground): string {
  return isOnDark(ground) ? 'github-dark' : 'github';
}

/** Whether the shell shows its dark theme. */
export function isShellDark(): boolean {
  return document.documentElement.dataset.theme === 'dark';
}

/** Calls `onChange` with the shell's theme whenever that becomes another one, until the returned function is called. */
export function watchDocumentTheme(onChange: (theme: string) => void): () => void {
  const root = document.documentElement;
  const theme = () => root.getAttribute('data-theme') ?? '';
  let last = theme();
  const observer = new MutationObserver(() => {
    if (theme() === last) return;
    last = theme();
    onChange(last);
  });
  observer.observe(root, { attributeFilter: ['data-theme'] });
  return () => observer.disconnect();
}
