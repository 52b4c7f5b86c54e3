import type { WordParagraph, WordRun, WordStats, WrennalPage } from '../suite/contract.ts';
import { bus } from '../suite/core/bus.ts';
import { $ } from '../suite/core/dom.ts';
import { attach } from '../suite/page/attach.ts';
import { startOfficePage } from '../suite/page/office-page.ts';
import { hooks } from '../suite/ui/hooks.ts';
import { menuBar } from '../suite/ui/menu-bar.ts';
import { TaskPanes } from '../suite/ui/task-panes.ts';
import { addFileCommands } from '../suite/files/file-commands.ts';
import { addViewCommands } from './commands/view-commands.ts';
import { Editor } from './edit/editor.ts';
import { DocumentMap } from './layout/document-map.ts';
import { PageView } from './layout/view.ts';
import type { Item, Paragraph } from './model/blocks.ts';
import { newKey } from './model/blocks.ts';
import { cascadeOf } from './model/cascade.ts';
import { paragraphsIn } from './model/places.ts';
import { countsOf, paragraphsBetween, plen, sliceRuns, textRange } from './model/text.ts';
import { OpenFile } from './open-file.ts';
import { startStatusBar } from './status-bar.ts';
import { WordApp } from './word-app.ts';

function element(id: string): HTMLElement {
  const found = $(`#${id}`);
  if (!found) throw new Error(`The page has no ${id}`);
  return found;
}

const file = new OpenFile();
const view = new PageView();
view.mount(element('scroller'));
const editor = new Editor(file, view);
const map = new DocumentMap(
  element('docmap'),
  () => file.content,
  (id) => view.reveal({ key: Number(id), o: 0 }),
);
const panes = new TaskPanes(element('taskpane'));
const app = new WordApp({ file, view, editor, map, panes });

addFileCommands(app, {
  saveAs: () => app.saveAs(),
  exportPDF: () => app.exportAs('pdf', app.fileName),
  print: () => app.print(),
});
addViewCommands(app, view);
menuBar(element('menurow'), [
  { label: '&File', items: ['newFile', 'open', '-', 'save', 'saveAs', 'exportPDF', '-', 'print'] },
  {
    label: '&View',
    items: ['viewPrint', 'viewWeb', 'viewReading', '-', 'docMap', '-', 'zoomIn', 'zoomOut', 'zoomPageWidth'],
  },
]);
startStatusBar(element('statusbar'), element('viewbar'), file, view);
hooks.refocus = () => view.root.focus({ preventScroll: true });
hooks.ownsText = (target) => view.root.contains(target);

file.onChange((now, before) => {
  if (before) {
    view.update(now.doc);
    bus.emit('doc-changed');
  } else {
    void view.open(now.doc);
    bus.emit('doc-loaded');
  }
  if (app.opts.docMap) map.render();
});
void view.open(file.content);

const own = (p: WordParagraph): Paragraph => p as Paragraph;

function stats(paragraphs: readonly WordParagraph[]): WordStats {
  const all = paragraphs.map((p) => countsOf(own(p)));
  const sum = (key: 'words' | 'chars' | 'charsNoSp') => all.reduce((total, counts) => total + counts[key], 0);
  const paras = all.filter(({ chars }) => chars > 0).length;
  return { words: sum('words'), chars: sum('chars'), charsNoSp: sum('charsNoSp'), paras };
}

const functions: WrennalPage['D'] = {
  get doc() {
    return file;
  },
  styleProps: (_, id) => cascadeOf(file.content).style(id),
  stats,
  allParas: () => Array.from(paragraphsIn(file.content.main.blocks)),
  parasBetween: (_, a, b) => paragraphsBetween(file.content, own(a).key, own(b).key),
  sliceRuns: (p, from, to) => sliceRuns(own(p).runs, from, to),
  para: (runs: WordRun[]): Paragraph => ({ t: 'p', key: newKey(), pPr: {}, runs: runs as Item[] }),
  plen: (p) => plen(own(p)),
};

const texts: WrennalPage['O'] = {
  textRange: (a, b, separator) =>
    textRange(file.content, { key: own(a.p).key, o: a.o }, { key: own(b.p).key, o: b.o }, separator),
};

startOfficePage<WrennalPage>({
  app,
  ed: editor,
  D: functions,
  O: texts,
  layout: view,
  panes: { task: panes, docmap: map },
  ribbonSpec: () => ({ tabs: [], contextual: [], qat: [], file: () => [], icons: {} }),
} as never);
void attach('wrennal', {
  open: (opened, info) => app.openFile(opened, info),
  snapshot: () => file.blob(),
  docInfo: () => ({ name: `${file.name}.${file.type}`, lossState: file.lossState }),
  isDirty: () => file.dirty,
  current: () => file,
  pristine: () => file.isPristine,
  close: () => app.mayLeave(),
  thumb: () => (file.isLocked ? null : view.firstPagePicture()),
});
