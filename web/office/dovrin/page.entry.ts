/*
 * Builds the presentation window when the module loads: a blank deck, the editor with its panes,
 * clipboard, finder and slide show, then the commands, menus and toolbars. They work on one shared
 * `Presentation`, whose change and focus events refresh the commands, while `slides-changed` on
 * the bus redraws the editor and the slide list. Order counts, since the parts are constants that
 * later ones take as arguments. At the end the page hands its members to the suite and attaches
 * the callbacks for opening, closing and snapshots.
 */
import { addHelpCommands } from '../suite/help/help-commands.ts';
import { addOptionsCommand } from '../suite/ui/options-command.ts';
import type { DovrinPage } from '../suite/contract/dovrin.ts';
import { bus } from '../suite/core/bus.ts';
import { takeDroppedPictures } from '../suite/files/dropped-pictures.ts';
import { addFileCommands } from '../suite/files/file-commands.ts';
import { attach } from '../suite/page/attach.ts';
import { type AppMembers, element, startOfficePage } from '../suite/page/office-page.ts';
import { changed } from '../suite/page/recent/autosave.ts';
import { recoveryPane } from '../suite/page/recent/recovery.ts';
import { startKeys } from '../suite/ui/command-keys.ts';
import { refresh } from '../suite/ui/commands.ts';
import { hooks } from '../suite/ui/hooks.ts';
import { contextMenu } from '../suite/ui/menus.ts';
import { menuBar } from '../suite/ui/menu-bar.ts';
import { TaskPanes } from '../suite/ui/task-panes.ts';
import { addToolbars, contextEntries, menusFor, ribbonSpec, slideEntries } from './commands/bars.ts';
import { addChartCommands, openObject } from './commands/chart-commands.ts';
import { addClipboardCommands } from './commands/clipboard-commands.ts';
import { addDesignCommands } from './commands/design-commands.ts';
import { addHistoryCommands } from './commands/edit-commands.ts';
import { addFindCommands } from './commands/find-commands.ts';
import { addFooterCommand } from './commands/footer-dialog.ts';
import { addFormatCommands } from './commands/format-commands.ts';
import { addLinkCommands } from './commands/link-commands.ts';
import { addObjectCommands } from './commands/object-commands.ts';
import { addSpellingCommands } from './commands/proofing-commands.ts';
import { addShowCommands } from './commands/show-commands.ts';
import { addSlideCommands } from './commands/slide-commands.ts';
import { addSpacingCommand } from './commands/spacing-dialog.ts';
import { addTableCommands } from './commands/table-commands.ts';
import { offerThemeColors } from './commands/colors.ts';
import { addViewCommands } from './commands/view-commands.ts';
import { HELP } from './help.ts';
import { type DocumentMembers, documentMembers } from './members.ts';
import { Presentation } from './model/presentation.ts';
import { OpenFile } from './open-file.ts';
import { readDeck } from './read/deck.ts';
import { Show } from './show/show.ts';
import { SlideApp } from './slide-app.ts';
import { ObjectClipboard } from './slide/clipboard.ts';
import { Finder } from './slide/finder.ts';
import { LeftPane } from './slide/left-pane.ts';
import { NotesPane } from './slide/notes-pane.ts';
import { SlideEditor } from './slide/slide-editor.ts';
import { statusBar } from './slide/status-bar.ts';
import { TextFormat } from './slide/text-format.ts';
import { Thumbnails } from './slide/thumbnails.ts';
import { newDeckPackage } from './write/new-deck.ts';

const pkg = newDeckPackage();
const blank = readDeck(pkg);
/**
 * The presentation and the file start from the same deck object. The file keeps it as the state
 * that its package was read in, and passes it to `saveDeck` beside the edited deck.
 */
const presentation = new Presentation(blank);
const file = new OpenFile(presentation, pkg, blank);
const task = new TaskPanes(element('taskpane'));

task.register({ id: 'recovery', title: 'Unsaved Versions', render: recoveryPane });
/**
 * The callbacks name `app`, `clipboard` and `editor` itself before these constants are set. That
 * works as long as none of them is called while the constructor runs; a call that early would
 * throw a ReferenceError.
 */
const editor = new SlideEditor(element('editorwrap'), presentation, {
  status: (text) => app.status(text),
  insertPictures: (files) => void clipboard.insertPictures(files),
  open: (object) => openObject(object, presentation, editor),
});
const format = new TextFormat(editor);
// Passed as a function, so that the theme is looked up at the time of asking and not fixed to that
// of the blank deck.
offerThemeColors(() => editor.view.surroundings.theme);
/**
 * Slides go through `withSlides`, which writes a whole presentation package of them rather than
 * loose objects.
 */
const clipboard = new ObjectClipboard(presentation, editor, (slides) => file.withSlides(slides));
const app = new SlideApp(file, presentation, format, task);
/**
 * Edits and loading put another deck in place of the old one, so the thumbnails ask for the
 * present one instead of holding the blank one.
 */
const thumbnails = new Thumbnails(() => presentation.deck);
/**
 * The normal view comes first, then the focus, and the prompt is filled only when the caller says
 * that the user is writing. Without an argument, `writing` is false.
 */
const left = new LeftPane(element('leftpane'), presentation, thumbnails, ({ writing = false } = {}) => {
  app.setView('normal');
  editor.focus();
  if (writing) editor.fillPrompt();
});
const finder = new Finder(presentation, editor, () => app.setView('normal'));
const notes = new NotesPane(element('notes'), presentation);
const show = new Show(presentation, {
  // New times lead to the sorter view; in either case the keyboard goes back to the editor.
  ended: (hasNewTimes) => {
    if (hasNewTimes) app.setView('sorter');
    editor.focus();
  },
});

addFileCommands(app, {
  saveAs: () => app.saveAs(),
  exportPDF: () => app.exportAs('pdf', app.fileName),
  print: () => app.print(),
});
addHistoryCommands(presentation);
addSlideCommands(presentation, left.slides, (slides) => file.withSlides(slides));
addDesignCommands(presentation, left.slides, editor);
addShowCommands(presentation, show);
addOptionsCommand(app.opts);
addHelpCommands(task, HELP);
const spelling = addSpellingCommands(app, presentation, editor);
addClipboardCommands(clipboard, editor, left.slides);
takeDroppedPictures((pictures) => {
  if (presentation.readOnly) return;
  // Ends text editing before the pictures come in. A read-only presentation has already returned
  // and keeps its text as it is.
  editor.endText();
  void clipboard.insertPictures(pictures);
});
addFormatCommands(app, format);
addSpacingCommand(format);
addObjectCommands(presentation, editor);
addTableCommands(presentation, editor);
addChartCommands(presentation, editor);
addLinkCommands(presentation, editor, format);
addFooterCommand(presentation);
addFindCommands(finder, editor);
addViewCommands(app, editor, element('leftpane'));

startKeys(menuBar(element('menurow'), menusFor(presentation)), [left.slides.list, editor.scroller, notes.field]);
addToolbars(element('toolbars'), app, format);
statusBar(element('statusbar'), presentation, editor);
// The entries for spelling depend on where the event happened, so they are worked out at each
// click and stand before the general ones.
editor.scroller.addEventListener('contextmenu', (event) =>
  contextMenu(event, [...spelling.entriesAt(event), ...contextEntries(presentation, editor, format)]),
);
left.slides.list.addEventListener('contextmenu', (event) => contextMenu(event, slideEntries(presentation)));
hooks.refocus = () => editor.focus();
hooks.ownsText = (text) => editor.scroller.contains(text);

presentation.onChange(() => {
  // Autosave hears of a change only while there is unsaved work; the commands are refreshed either
  // way.
  if (presentation.dirty) changed(file);
  refresh();
});
presentation.onFocus(refresh);
bus.on('slides-changed', () => {
  editor.render();
  left.slides.render();
});

/**
 * The document's members are left out of this type because they are added below as property
 * descriptors. Until then the object is incomplete, which is why it is cast when the page starts.
 */
const members: Omit<AppMembers<DovrinPage>, keyof DocumentMembers> = {
  app: Object.assign(app, {
    // These are assigned onto `app` itself, not onto a copy, so the commands that already hold
    // `app` see the same object.
    insertPictureFiles: (files: File[]) => clipboard.insertPictures(files),
    outlineDirty: () => left.outline.stale(),
  }),
  editor,
  ed: editor,
  dlg: {
    prepareFind: (options) => finder.prepareFind(options),
    findNext: (search) => finder.findNext(search),
    findReplaceOne: (search) => finder.findReplaceOne(search),
    findReplaceAll: (search) => finder.findReplaceAll(search),
  },
  panes: { task },
  show,
  ribbonSpec: () => ribbonSpec(app, presentation, editor, format),
};
// Those of the document are getters, which a spread would read once and for all.
Object.defineProperties(members, Object.getOwnPropertyDescriptors(documentMembers(presentation, editor, format)));
startOfficePage<DovrinPage>(members as AppMembers<DovrinPage>);
// A page in a frame may load while the user writes elsewhere, and is given the keyboard when it is meant.
if (window.parent === window) editor.focus();

void attach('dovrin', {
  open: (opened, info) => app.openFile(opened, info),
  close: () => app.mayLeave(),
  showRecovery: () => task.show('recovery'),
  // Goes straight to `blob`, so the user is not asked about losses as in saving. Format and
  // password stay those of the open file.
  snapshot: () => file.blob(),
  // A locked file gives no picture of its content, and neither does a presentation without a
  // current slide.
  thumb: async () => (file.isLocked || !presentation.slide ? null : thumbnails.draw(presentation.slide)),
  // `file.name` has no extension, so the type is added: a new window gives "Presentation1.pptx".
  // The loss state can come back through the info of `open`.
  docInfo: () => ({ name: `${file.name}.${file.type}`, lossState: file.lossState }),
  isDirty: () => presentation.dirty,
  current: () => file,
  pristine: () => file.isPristine,
});
// Cancelling this event makes the browser ask before it leaves the page; without unsaved changes
// it leaves at once.
window.addEventListener('beforeunload', (event) => {
  if (presentation.dirty) event.preventDefault();
});
