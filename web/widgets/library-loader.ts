import { loadWhenServed } from './server-back.ts';

/** Where a library's files are, and how it shows itself: as a module, or by the global that its script defines. */
export type LibrarySpec = {
  url: string;
  css?: string;
  /** The libraries that must be there before the script runs. */
  deps?: readonly string[];
} & ({ global: string } | { module: true });

interface LibrarySources {
  loadDependency(name: string): Promise<unknown>;
  loadCss(url: string): Promise<void>;
}

/** Adds a script or link to its document's head and waits for it; one that fails is removed again. */
export function loadHeadElement(element: HTMLElement, failure: string): Promise<void> {
  return new Promise((resolve, reject) => {
    element.addEventListener('load', () => resolve());
    element.addEventListener('error', () => {
      element.remove();
      reject(new Error(failure));
    });
    element.ownerDocument.head.append(element);
  });
}

/** Imports a module that the server holds, by an address relative to the page rather than to this file. */
export function importFromPage<Namespace = unknown>(url: string): Promise<Namespace> {
  return import(/* @vite-ignore */ new URL(url, document.baseURI).href);
}

export function unknownLibrary(name: string): Promise<never> {
  return Promise.reject(new Error(`unknown builtin lib: ${name}`));
}

/** Loads a library's script and its style sheet side by side. */
export async function loadLibrary(name: string, spec: LibrarySpec, sources: LibrarySources): Promise<unknown> {
  const load = () => Promise.all([loadScript(spec, name, sources), spec.css && sources.loadCss(spec.css)]);
  const [library] = await loadWhenServed(load);
  return library;
}

async function loadScript(spec: LibrarySpec, name: string, sources: LibrarySources): Promise<unknown> {
  await Promise.all((spec.deps ?? []).map((dependency) => sources.loadDependency(dependency)));
  if ('module' in spec) return importFromPage(spec.url);

  const failure = `lib ${name} load failed`;
  const defined = (): unknown => Reflect.get(globalThis, spec.global);
  if (!defined() && typeof document !== 'undefined') {
    await loadHeadElement(Object.assign(document.createElement('script'), { src: spec.url }), failure);
  }
  if (!defined()) throw new Error(failure);
  return defined();
}
