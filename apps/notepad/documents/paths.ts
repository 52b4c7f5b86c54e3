// What a path tells about its document.

const MODES: readonly (readonly [ending: RegExp, mode: string])[] = [
  [/\.(?:md|markdown)$/i, 'markdown'],
  [/\.json$/i, 'json'],
  [/\.(?:[cm]?js|tsx?|jsx)$/i, 'javascript'],
  [/\.(?:html?|xml)$/i, 'html'],
  [/\.css$/i, 'css'],
  [/\.py$/i, 'python'],
  [/\.ya?ml$/i, 'yaml'],
  [/\.(?:sh|bash|zsh)$/i, 'shell'],
];

export const TEXT_ACCEPT =
  '.txt,.md,.markdown,.json,.js,.mjs,.ts,.tsx,.css,.html,.htm,.xml,.yaml,.yml,.py,.sh,.bash,.log,.csv,.ini,.toml,.vue,.svelte';

export const modeFromPath = (path: string) => MODES.find(([ending]) => ending.test(path))?.[1] ?? 'markdown';
export const isPreviewable = (path: string) => /\.(?:md|markdown|html?)$/i.test(path);

/** Two paths with the same key are the same file. Nothing has no key. */
export function tabPathKey(path: string): string {
  const slashed = path.replaceAll('\\', '/').replace(/\/+/g, '/');
  return slashed.replace(/^\.\//, '').replace(/\/$/, '');
}

export function basename(path: string): string {
  const slashed = path.replaceAll('\\', '/');
  return slashed.slice(slashed.lastIndexOf('/') + 1) || path;
}
