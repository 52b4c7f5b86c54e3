/*
 * Builds the page for editing Word documents and joins its parts. The open file and the page view
 * come first, because the editor works on both; pointer, typing, keys, clipboard and objects are
 * then built on that editor, and the commands are added ahead of the menus and toolbars. A change
 * in the file comes back through one handler, which brings the view up to date, shows the caret
 * and then tells the rest of the page over the bus. At the end the same objects are handed to the
 * office page and to `attach`.
 */
import { addOptionsCommand } from '../suite/ui/options-command.ts';
import { addHelpCommands } from '../suite/help/help-commands.ts';
import type { WordParagraph, WordRun, WrennalPage } from '../suite/contract/wrennal.ts';
import { bus } from '../suite/core/bus.ts';
import { attach } from '../suite/page/attach.ts';
import { element, startOfficePage } from '../suite/page/office-page.ts';
import { recoveryPane } from '../suite/page/recent/recovery.ts';
import { startKeys } from '../suite/ui/command-keys.ts';
import { hooks } from '../suite/ui/hooks.ts';
import { contextMenu } from '../suite/ui/menus.ts';
import { menuBar } from '../suite/ui/menu-bar.ts';
import { TaskPanes } from '../suite/ui/task-panes.ts';
import { addFileCommands } from '../suite/files/file-commands.ts';
import { addToolbars, contextEntries, menusFor, ribbonSpec } from './commands/bars.ts';
import { addEditCommands, addFindCommands } from './commands/edit-commands.ts';
import { addInsertCommands, followsLinks, type InsertOptions } from './commands/insert-commands.ts';
import { addObjectCommands } from './commands/object-commands.ts';
import { addPageCommands, currentSection } from './commands/page-commands.ts';
import { addParagraphCommands } from './commands/paragraph-commands.ts';
import { addSpellingCommands } from './commands/proofing-commands.ts';
import { addReviewCommands } from './commands/review-commands.ts';
import { addStyleCommands } from './commands/style-commands.ts';
import { addTableCommands } from './commands/table-commands.ts';
import { addTextCommands } from './commands/text-commands.ts';
import { addViewCommands } from './commands/view-commands.ts';
import { TextClipboard } from './edit/clipboard.ts';
import { Editor } from './edit/editor.ts';
import { Finder } from './edit/finder.ts';
import { startInput } from './edit/input.ts';
import { CaretKeys } from './edit/keys.ts';
import { ObjectLayer } from './edit/objects.ts';
import { TextPointer } from './edit/pointer.ts';
import { sectionsOf } from './edit/sections.ts';
import { spansOf } from './edit/spans.ts';
import { TableLines } from './edit/table-lines.ts';
import { Typing } from './edit/typing.ts';
import { DocumentMap } from './layout/document-map.ts';
import { PageView } from './layout/view.ts';
import type { Item, Paragraph } from './model/blocks.ts';
import { newKey } from './model/blocks.ts';
import { cascadeOf } from './model/cascade.ts';
import { paragraphsIn } from './model/places.ts';
import { paragraphsBetween, plen, sliceRuns, statsOf, textOf } from './model/text.ts';
import { HELP } from './help.ts';
import { OpenFile } from './open-file.ts';
import { Rulers } from './rulers.ts';
import { startStatusBar } from './status-bar.ts';
import { WordApp } from './word-app.ts';

const file = new OpenFile();
const view = new PageView();
view.mount(element('scroller'));
const editor = new Editor(file, view);
const pointer = new TextPointer(editor);
const typing = new Typing(editor);
const caretKeys = new CaretKeys(editor, typing, (place) => pointer.pointAt(place));
startInput(editor, typing, (direction) => caretKeys.toLineEnd(direction));
const clipboard = new TextClipboard(editor, pointer);
pointer.takes.push(
  new TableLines(editor).takes,
  followsLinks(editor, (event) => pointer.pointAt(event)),
);
const objects = new ObjectLayer(editor, pointer);
// The clipboard is built before the object layer, so it receives the layer by assignment, just as
// it gets `insertPictures` further down.
clipboard.objects = objects;
const finder = new Finder(editor);
/**
 * The map asks for the content through a function, so after another file is opened it reads the
 * new blocks and not those from the start. Its ids are paragraph keys as strings, hence the
 * conversion; offset 0 is the start of the paragraph.
 */
const map = new DocumentMap(
  element('docmap'),
  () => file.content,
  (id) => view.reveal({ key: Number(id), o: 0 }),
);
const panes = new TaskPanes(element('taskpane'));
panes.register({ id: 'recovery', title: 'Unsaved Versions', render: recoveryPane });
const rulers = new Rulers(editor, element('work'), element('hruler'), element('vruler'));
const app = new WordApp({ file, view, editor, map, panes, rulers });

/** The column that the caret is in, and how tables of contents find their pages. */
function room(): InsertOptions {
  // When the caret's section is not found in the list, the section of the document itself gives
  // the measures.
  const { width, height, margin, columns } = sectionsOf(file.content)[currentSection(editor)] ?? file.content.section;
  // A page 612 wide with side margins of 72 and no gutter leaves 468. Two columns with a gap of 36
  // then get (468 - 36) / 2 = 216 each; one column has no gap to take off and gets the full 468.
  const inner = width - margin.left - margin.right - margin.gutter;
  const column = (inner - columns.gap * (columns.count - 1)) / columns.count;
  const pageOf = (key: number) => view.pageNumberOf(key);
  // The sign of the top and bottom margins is dropped, since a negative one would otherwise add to
  // the height instead of reducing it.
  return { width: column, height: height - Math.abs(margin.top) - Math.abs(margin.bottom), pageOf };
}

addFileCommands(app, {
  saveAs: () => app.saveAs(),
  exportPDF: () => app.exportAs('pdf', app.fileName),
  print: () => app.print(),
});
addEditCommands(editor, typing, clipboard, objects);
addFindCommands(app, editor, finder);
addTextCommands(app, editor);
addParagraphCommands(editor);
addStyleCommands(app, editor, panes);
addOptionsCommand(app.opts);
addHelpCommands(panes, HELP);
const spelling = addSpellingCommands(app, editor);
// `room` is passed as a function and not as a result: the width depends on where the caret is when
// a command runs.
clipboard.insertPictures = addInsertCommands(editor, room);
addTableCommands(editor, () => room().width);
addObjectCommands(editor, objects);
addPageCommands(editor);
addReviewCommands(editor);
addViewCommands(app, view);

startKeys(menuBar(element('menurow'), menusFor(editor)), [view.root, element('docmap'), element('taskpane')]);
addToolbars(element('toolbars'), app, editor);
startStatusBar(element('statusbar'), element('viewbar'), file, view);
// Before the menu that a key asks for, Chromium scrolls to the beginning of what is edited: that of the document.
let topBeforeMenu: number | undefined;
// The key goes down before the browser scrolls, so the place is noted here. At 900, say, 900 is
// stored, the browser jumps to the top, and the menu handler below puts 900 back.
view.root.addEventListener('keydown', ({ key, shiftKey }) => {
  if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) topBeforeMenu = view.scroller.scrollTop;
});
view.scroller.addEventListener('contextmenu', (event) => {
  if (topBeforeMenu !== undefined) view.scroller.scrollTop = topBeforeMenu;
  // Cleared after one use; otherwise a later menu opened with the mouse would jump back to the old
  // place.
  topBeforeMenu = undefined;
  contextMenu(event, [...spelling.entriesAt(event), ...contextEntries(editor, objects)]);
});
hooks.refocus = () => editor.show({ focus: true });
hooks.ownsText = (target) => view.root.contains(target);

// With a `before` this is a step within the same document, and the view is updated in place.
// Without one another document has come in, so the view opens it anew.
file.onChange((now, before) => {
  if (before) {
    // Asked before the view is updated, while the focus is still where the user left it. A change
    // made from a pane thus does not pull the focus into the text.
    const isWriting = view.root.contains(document.activeElement);
    view.update(now.doc);
    editor.show({ focus: isWriting });
    objects.update();
    bus.emit('sel');
    bus.emit('doc-changed');
  } else {
    objects.clear();
    // The caret begins once the view has opened the document. The event below does not wait for
    // that, so its listeners run before `editor.begin`.
    void view.open(now.doc).then(() => editor.begin());
    bus.emit('doc-loaded');
  }
  if (app.opts.docMap) map.render();
});
bus.on('layout-done', () => editor.show());
bus.on('zoom', () => objects.update());
void view.open(file.content).then(() => editor.begin());

/**
 * Changes the type alone and checks nothing at run time: paragraphs that come in through the page
 * contract are taken to be those of the model, with a key.
 */
const own = (p: WordParagraph): Paragraph => p as Paragraph;

const functions: WrennalPage['D'] = {
  get doc() {
    return file;
  },
  // The first argument is passed over here and in `parasBetween`; the answer comes from the file
  // that is open.
  styleProps: (_, id) => cascadeOf(file.content).style(id),
  stats: (paragraphs) => statsOf(paragraphs.map(own)),
  allParas: () => Array.from(paragraphsIn(file.content.main.blocks)),
  parasBetween: (_, a, b) => paragraphsBetween(file.content, own(a).key, own(b).key),
  sliceRuns: (p, from, to) => sliceRuns(own(p).runs, from, to),
  // The paragraph gets a fresh key but is not put into the document, and it holds the very array
  // that was passed in, not a copy.
  para: (runs: WordRun[]): Paragraph => ({ t: 'p', key: newKey(), pPr: {}, runs: runs as Item[] }),
  plen: (p) => plen(own(p)),
};

const texts: WrennalPage['O'] = {
  // Runs marked as deleted are left out, so text that a tracked change has removed does not
  // appear. The separator goes between spans, not after the last.
  textRange: (a, b, separator) =>
    spansOf(file.content, { a: { key: own(a.p).key, o: a.o }, f: { key: own(b.p).key, o: b.o } })
      .map(({ p, start, end }) => textOf(sliceRuns(p.runs, start, end).filter(({ del }) => !del)))
      .join(separator),
};

// The cast at the end turns off type checking for this object, so a misspelt or missing field is
// not reported here. `functions` and `texts` are checked where they are declared.
startOfficePage<WrennalPage>({
  app,
  ed: editor,
  D: functions,
  O: texts,
  layout: view,
  find: finder,
  panes: { task: panes, docmap: map },
  ribbonSpec: () => ribbonSpec(app, editor, objects),
} as never);
// These are functions so that name, state and content are read at the moment of asking. A file
// named "Report" of type "docx" is given as "Report.docx", and a locked file gives null in place
// of a picture.
void attach('wrennal', {
  open: (opened, info) => app.openFile(opened, info),
  snapshot: () => file.blob(),
  docInfo: () => ({ name: `${file.name}.${file.type}`, lossState: file.lossState }),
  isDirty: () => file.dirty,
  current: () => file,
  pristine: () => file.isPristine,
  close: () => app.mayLeave(),
  showRecovery: () => panes.show('recovery'),
  thumb: () => (file.isLocked ? null : view.firstPagePicture()),
});
