import { onScopeDispose, shallowRef } from 'vue';
import { pathAfterMove } from '../../src/common/browser-path.ts';
import { asText } from '../../src/common/json.ts';
import { fileNameOf } from '../../src/common/ref-markers.ts';
import type { Shell } from '../../web/app-kit/shell.ts';
import type { WindowOptions } from '../../web/core/records/window.ts';

/** What the window shows: a file, or an address in its place. */
export interface Source {
  path: string;
  url: string;
  name: string;
}

function sourceOf({ path, url, name }: WindowOptions): Source {
  return { path: asText(path), url: asText(url), name: asText(name) || fileNameOf(asText(path)) };
}

/**
 * The window's source. When the window is reused for another one, `mayLeave` is asked first; where it refuses, the
 * window's options go back to what is still on show. A file that is renamed or moved stays on show if `follows` agrees
 * to its new path.
 */
export function useSource(
  { os, win }: Shell,
  { mayLeave, follows }: { mayLeave: () => boolean | Promise<boolean>; follows: (path: string) => boolean },
) {
  const source = shallowRef(sourceOf(win.options));

  async function follow(): Promise<void> {
    const next = sourceOf(win.options);
    const { path, url } = source.value;
    if ((next.path === path && next.url === url) || (await mayLeave())) source.value = sourceOf(win.options);
    else win.options = { ...win.options, ...source.value };
  }

  onScopeDispose(
    os.bus.on('app:reopen', ({ winId }) => {
      if (winId === win.id) void follow();
    }),
  );
  onScopeDispose(
    os.bus.on('files:moved', (move) => {
      const { path: before } = source.value;
      const path = pathAfterMove(before, move);
      if (path === before || !follows(path)) return;
      const { dedupe } = win.options;
      // Whoever opens the file again is to find this window.
      const key = dedupe?.endsWith(before) && { dedupe: dedupe.slice(0, -before.length) + path };
      win.options = { ...win.options, path, name: fileNameOf(path), ...key };
      source.value = sourceOf(win.options);
    }),
  );
  return source;
}

/** The commands for the file itself. Each does nothing where the window shows no file. */
export function fileCommands({ os }: Shell, source: () => Source, size = () => 0) {
  return {
    download(): void {
      const { path, name } = source();
      if (path) os.download(path, name);
    },
    reveal(): void {
      const { path } = source();
      if (path) os.open('files', { reveal: path });
    },
    /** Hands the file to a new message, and closes the window. */
    enterChat(): void {
      const { path, name } = source();
      if (!path) return;
      os.open('chat', { composeFiles: [os.makeComposeFile(path, name, size(), 'ask')], ...os.chatGuideForImage(path) });
      void os.close();
    },
  };
}
