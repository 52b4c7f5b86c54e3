/*
 * Registers commands that switch the layout, the document map and the rulers and change the zoom,
 * all by way of `app`; `view` is read for the present zoom.
 */
import { cmd } from '../../suite/ui/commands.ts';
import type { WordApp } from '../word-app.ts';

const STEP = 0.1;

export function addViewCommands(app: WordApp, view: { zoom: number }): void {
  const views = [
    ['viewPrint', 'print', '&Print Layout', 'printView'],
    ['viewWeb', 'web', '&Web Layout', 'webView'],
    ['viewReading', 'reading', '&Reading Layout', 'read'],
  ] as const;
  for (const [id, kind, label, icon] of views) {
    cmd(id, { label, icon, radio: true, checked: () => app.view === kind, run: () => app.setView(kind) });
  }
  cmd('docMap', {
    label: '&Document Map',
    icon: 'docMap',
    checked: () => app.opts.docMap,
    run: () => app.toggleDocMap(!app.opts.docMap),
  });
  cmd('ruler', {
    label: '&Ruler',
    icon: 'tabStops',
    checked: () => app.opts.ruler,
    run: () => {
      // Both flags take this one new value, so the command cannot leave them different.
      const isShown = !app.opts.ruler;
      Object.assign(app.opts, { ruler: isShown, vruler: isShown });
      app.updateRulers();
    },
  });
  // Zoom is a factor here, while `zoomTo` takes a percentage as text. Rounding to whole tens
  // brings odd values back into step: from 1.23 a step up gives 1.33, then 13, then "130".
  const zoomBy = (step: number) => app.zoomTo(String(Math.round((view.zoom + step) * 10) * 10));
  cmd('zoomIn', { label: 'Zoom &In', icon: 'zoomIn', key: 'Ctrl++', run: () => zoomBy(STEP) });
  cmd('zoomOut', { label: 'Zoom &Out', icon: 'zoomOut', key: 'Ctrl+-', run: () => zoomBy(-STEP) });
  cmd('zoomPageWidth', { label: 'Page &Width', run: () => app.zoomTo('page width') });
}
