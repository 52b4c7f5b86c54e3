import { watchEffect } from 'vue';
import type { WindowRecord } from '../../../web/core/records/window.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import type { PlanetApi } from '../planet/planet-api.ts';
import type { StatsApi } from '../statistics/stats-api.ts';
import type { Dispose } from './dispose.ts';
import type { WindowState } from './state.ts';

interface Context {
  win: WindowRecord;
  state: Pick<WindowState, 'kbId' | 'view' | 'tab' | 'rootListed'>;
  editor: Pick<EditorApi, 'document' | 'saveEntry'>;
  statistics: Pick<StatsApi, 'dashOn'>;
  planet: Pick<PlanetApi, 'planetHud'>;
  dispose: Dispose;
}

/**
 * Tells the shell, and whoever else has the window's record, what the window shows: for the room of the chat pane, and
 * for what is said in it.
 */
export function keepWindowRecord({ win, state, editor, statistics, planet, dispose }: Context): void {
  const { kbId, view, tab: page, rootListed } = state;

  function shownDocument(): WindowRecord['pickContext'] {
    const star = view.value === 'planet' ? planet.planetHud.value : null;
    if (star) return { kb: star.node.kb, id: star.node.id, title: star.title };
    const open = view.value === 'browse' && page.value === 'content' ? editor.document.value : null;
    if (!open) return null;
    // An agent can't read what has no entry yet, or none any more.
    const id = open.isNew || open.isGone ? '' : open.id;
    return { kb: open.kb, id, title: open.entry.title };
  }

  watchEffect(() => (win.kbId = kbId.value), { flush: 'sync' });
  watchEffect(() => (win.kbView = view.value));
  watchEffect(() => (win.kbRootList = rootListed.value));
  win.kbSaveOpenDoc = editor.saveEntry;
  watchEffect(() => (win.dashOn = statistics.dashOn.value));
  watchEffect(() => (win.pickContext = shownDocument()));
  dispose.add(() => {
    Object.assign(win, { dashOn: false, pickContext: null });
    delete win.kbSaveOpenDoc;
  });
}
