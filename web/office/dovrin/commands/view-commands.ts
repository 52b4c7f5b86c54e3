/*
 * Registers commands for the slides pane, the two views and the zoom. None keeps state of its own:
 * checks ask the pane element, the app or the editor each time, so they also follow changes made
 * elsewhere.
 */
import { cmd } from '../../suite/ui/commands.ts';
import type { SlideApp } from '../slide-app.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';

export function addViewCommands(app: SlideApp, editor: SlideEditor, slidesPane: HTMLElement): void {
  cmd('slidesPane', {
    label: '&Slides Pane',
    icon: 'sidebar',
    checked: () => !slidesPane.hidden,
    run: () => {
      slidesPane.hidden = !slidesPane.hidden;
    },
  });
  cmd('viewNormal', {
    label: '&Normal|view',
    icon: 'normalView',
    radio: true,
    checked: () => app.view === 'normal',
    run: () => app.setView('normal'),
  });
  cmd('viewSorter', {
    label: 'Sli&de Sorter',
    icon: 'sorterView',
    radio: true,
    checked: () => app.view === 'sorter',
    run: () => app.setView('sorter'),
  });
  cmd('zoomFit', {
    label: 'Zoom to &Fit',
    icon: 'zoom',
    checked: () => editor.zoom === 'fit',
    run: () => editor.setZoom('fit'),
  });
  cmd('zoomIn', {
    label: 'Zoom &In',
    icon: 'zoomIn',
    key: 'Ctrl+=',
    // zoomPct counts in percent but setZoom takes a factor, so 100 becomes 1.1. From "fit", too,
    // the step starts at the percentage that zoomPct reports.
    run: () => editor.setZoom(editor.zoomPct() / 100 + 0.1),
  });
  cmd('zoomOut', {
    label: 'Zoom &Out',
    icon: 'minus',
    key: 'Ctrl+-',
    run: () => editor.setZoom(editor.zoomPct() / 100 - 0.1),
  });
}
