import type { Choose } from '../changed-file.ts';
import type { ModelSceneFactory } from './model-scene.ts';
import type { PreviewKind } from './preview-kinds.ts';
import type { MessageVars } from './preview-messages.ts';

/** What the shell gives the preview once. */
export interface PreviewServices {
  t?(this: void, key: string, vars?: MessageVars): string;
  md?(this: void, markdown: string): string;
  /** Finishes rendered content in place: formulas, highlighting, diagrams. */
  typeset?(this: void, root: HTMLElement): unknown;
  fileUrl?(this: void, path: string): string;
  rawUrl?(this: void, path: string): Promise<string>;
  lib?(this: void, name: string): Promise<unknown>;
  three?: ModelSceneFactory;
  lang?: string | (() => string);
}

/** What the preview asks of the app API of the window that embeds it. */
export interface PreviewHost extends PreviewServices {
  fileUrl(this: void, path: string): string;
  notify(title: string, body: string, options: { type: 'success' | 'error'; channel?: 'toast' }): unknown;
  choose?: Choose;
  /** The server runs on the user's own machine. */
  local?: boolean;
  openWithSystem?(path: string): Promise<boolean> | boolean;
}

export interface PreviewProps {
  path?: string;
  /** A direct source; it wins over the path. */
  url?: string;
  /** Decides the kind; by default the path's last segment. */
  name?: string;
  /** Text to find in a PDF or an Office document, and the page of a PDF to open first. */
  search?: string;
  page?: number;
  /** Markdown to show in place of a file that cannot be previewed. */
  fallbackText?: string;
  /** "extracted" marks the fallback text as taken from the file. */
  fallbackHint?: string;
  /** The host holds the text of a missing source and shows it on `view-text`. */
  canViewText?: boolean;
  /** Run HTML with the shell's own origin. */
  trust?: boolean;
  os?: PreviewHost;
  /** The host draws the outline of an office document itself. */
  hideSide?: boolean;
  readonly?: boolean;
}

export interface PreviewState {
  path: string;
  url: string;
  name: string;
  /** "info" is the message view; empty before the first load. */
  kind: PreviewKind | 'info' | '';
  size: number;
  text: string;
  error: string;
  sourceMissing: boolean;
  /** The failure is a refusal, which the host is not told of as an error. */
  blockError: boolean;
  /** The address at which an HTML page is shown. */
  rawSrc: string;
  /** The size is being asked for; nothing may load the file yet. */
  measuring: boolean;
  loading: boolean;
  usedFallback: boolean;
  /** Counts the finished steps, each of which the host hears of even when nothing changed. */
  steps: number;
}

export interface PreviewStatus extends Pick<
  PreviewState,
  'kind' | 'name' | 'path' | 'url' | 'size' | 'error' | 'loading' | 'usedFallback'
> {
  fs: boolean;
  viewMode: 'fit' | 'actual';
  officeEditable: boolean;
  officeEdit: boolean;
  officeDirty: boolean;
  officeSaved: boolean;
}
