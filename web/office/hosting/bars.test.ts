// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { configureOffice } from '../config.ts';
import { createMarkdownHost } from './hosts/markdown-host.ts';
import { officeOpenError, officeOpenErrorText } from './office/open-errors.ts';
import { officeSaveBase } from './office/save-as.ts';
import { pdfViewerSrc } from './pdf/address.ts';
import { placeAnchoredBar } from './selection/place-bar.ts';
import { sheetStats } from './status/office-bar.ts';
import { pdfPaperName } from './status/pdf-bar.ts';
import { formatStatNumber, statFold } from './status/statistics.ts';
import { customZoom, sliderPercent, sliderPosition } from './status/zoom.ts';
import { placeTableBar, skinTablePanel } from './table/table-bar.ts';
import { freezeMenuItems, toolbarFormatForName, toolbarGroups } from './toolbar/catalogue.ts';
import { placeFly } from './toolbar/flyout.ts';
import { foldSplit } from './toolbar/fold.ts';
import { changeMode, modeFromEvent, readModeFor, scheduleWindowModeCleanup } from './toolbar/modes.ts';

// The tests share one page and one storage. The mode test leaves a value in `localStorage`, which
// the next toolbar to read its mode could pick up.
afterEach(() => {
  document.body.innerHTML = '';
  localStorage.clear();
});

/**
 * Gives one string for each group, so that an expectation checks grouping and order at once: a
 * group of `print` and `find` becomes 'print find'.
 */
const ids = (groups: readonly { id: string }[][]) => groups.map((group) => group.map(({ id }) => id).join(' '));

test('a crowded toolbar first gives up what can fold, and keeps the order of the rest', () => {
  const groups = toolbarGroups('word');
  const widths = [1000, 860, 700, 0].map((width) => foldSplit(groups, width));
  // Counts the commands in the first overflow group. An empty group would count as 1, since
  // splitting '' gives one piece, so the 0 at width 1000 means that there is no group at all.
  expect(widths.map(({ overflow }) => ids(overflow)[0]?.split(' ').length ?? 0)).toEqual([0, 4, 8, 18]);
  expect(ids(widths[1]?.overflow ?? [])).toEqual(['numbering align docMap print']);
  expect(widths[3]?.shown).toEqual([]);
  expect(ids(toolbarGroups('xlsx', { readonly: true }))).toEqual(['menu', 'print find']);
});

test.each([
  [
    { left: 20, right: 60, top: 10, bottom: 40 },
    { left: '20px', top: '44px' },
  ],
  [
    { left: 700, right: 780, top: 10, bottom: 40 },
    { left: '580px', top: '44px' },
  ],
  [
    { left: 20, right: 60, top: 500, bottom: 530 },
    { left: '20px', top: '196px' },
  ],
])('a fly-out at %j stays in sight', (anchor, place) => {
  // The panel is 200 by 300 in a window of 800 by 600. The first case opens 4 below its anchor, at
  // 40 + 4. In the second, 700 + 200 would pass the right edge, and 580 is 780 - 200. In the
  // third, 534 + 300 would pass the bottom, so it opens above, at 500 - 4 - 300 = 196.
  expect(placeFly(anchor, { w: 200, h: 300 }, { innerWidth: 800, innerHeight: 600 })).toMatchObject(place);
});

test('each window keeps its toolbar mode, and new ones begin with the last', async () => {
  document.body.innerHTML = ['a', 'b', 'c']
    .map((id) => `<div class="window" data-win-id="${id}"><p></p></div>`)
    .join('');
  const [a, b, c] = [...document.querySelectorAll('p')];
  // Only the first two windows are read here. The third must stay unread until the mode has
  // changed, or it would no longer count as new.
  expect([readModeFor(a), readModeFor(b)]).toEqual(['simple', 'simple']);
  const heard: unknown[] = [];
  const listen = (event: WindowEventMap['ostrel-doc-toolbar-mode']) =>
    heard.push(modeFromEvent(event, a ?? null), modeFromEvent(event, b ?? null));
  window.addEventListener('ostrel-doc-toolbar-mode', listen, { once: true });
  changeMode(a ?? null, 'hidden');
  // The event concerns the first window alone, so the second gets null from it and can ignore it.
  expect(heard).toEqual(['hidden', null]);
  // The second window keeps the mode it had read before the change, while the third, read for the
  // first time, begins with the latest one.
  expect([readModeFor(a), readModeFor(b), readModeFor(c)]).toEqual(['hidden', 'simple', 'hidden']);

  localStorage.setItem('ostrel.docToolbar.mode', 'pro');
  scheduleWindowModeCleanup(a);
  a?.closest('.window')?.remove();
  // The removed window still contains the paragraph, so a mode kept for it could still be found.
  // The cleanup runs some time after the removal, hence the wait, and the answer is then neither
  // the window's old 'hidden' nor the stored 'pro'.
  await vi.waitFor(() => expect(readModeFor(a)).toBe('simple'));
});

test('formats, freezing and names of copies follow the file', () => {
  const names = ['A.DOCX', 'b.csv', 'c.doc', 'docx', 'd.pdf'];
  // Case doesn't matter, but the dot does: 'docx' alone is a name without an extension. The old
  // 'c.doc' gets no toolbar format either.
  expect(names.map(toolbarFormatForName)).toEqual(['word', 'xlsx', '', '', 'pdf']);
  expect(freezeMenuItems(true, 3).map(({ tip }) => tip)).toEqual([
    '取消冻结窗格',
    '冻结至第3行',
    '冻结表头',
    '冻结首行',
    '冻结首列',
  ]);
  // With nothing frozen the entry for unfreezing is gone, and row 0 is offered as row 1.
  expect(freezeMenuItems(false, 0)[0]?.tip).toBe('冻结至第1行');
  // Only the extension of the given format is cut off, so the '.2' of 'Plan 1.2' stays. Characters
  // that a file name can't hold become spaces, and a name with nothing left gets a default.
  expect(['Plan 1.2', 'Plan.PPTX', ' a/b:c ', '.pptx'].map((name) => officeSaveBase(name, 'pptx'))).toEqual([
    'Plan 1.2',
    'Plan',
    'a b c',
    'Presentation',
  ]);
});

test('numbers, papers and zooms read as people write them', () => {
  const numbers = [1234.5, 0.125, 2 / 3, 99.999, -1234567, 12.5, 'x', 1.005];
  // Large numbers lose their decimals and small ones keep at most two. 1.005 is the hard case: its
  // binary value lies just below the tie, so plain rounding to two places would give 1 and not
  // 1.01.
  expect(numbers.map(formatStatNumber)).toEqual(['1,235', '0.13', '0.67', '100', '-1,234,567', '12.5', '0', '1.01']);
  expect(statFold({ words: 1200, chars: 5, read: 'Two minutes' })).toBe('字数：1,200　字符：5\nTwo minutes');
  // A4 is 595 by 842 points and is recognised lying on its side as well. A height of 850 is too
  // far off to count, and a box without width or without numbers has no name.
  expect([[0, 0, 842, 595], [0, 0, 595, 850], [0, 0, 0, 5], []].map(pdfPaperName)).toEqual(['A4', '', '', '']);
  // 9 and 501 lie one step outside the range from 10 to 500, whose ends the slider below must
  // reach and give back exactly.
  expect(['150', '75.4%', '9', '501', ''].map(customZoom)).toEqual([150, 75, null, null, null]);
  expect([10, 55, 100, 230, 500].map((percent) => sliderPercent(sliderPosition(percent)))).toEqual([
    10, 55, 100, 230, 500,
  ]);
});

test('sums leave out what a filter hides, and count texts without adding them', () => {
  const rows = [{ v: 2 }, { v: 'x' }, { v: 40 }, { v: 4 }, { v: '' }];
  const sheet = {
    rows: [undefined, undefined, { hidden: true, filtered: true }, { hidden: true }],
    // Stands in for the sheet's own walk over its cells: both row bounds are inclusive, and a
    // callback that returns false ends it.
    each: (r1: number, _c1: number, r2: number, _c2: number, fn: (cell: object, r: number, c: number) => unknown) =>
      rows.slice(r1, r2 + 1).every((cell, i) => fn(cell, r1 + i, 0) !== false),
  };
  const grid = (r2: number) =>
    ({ sheet: () => sheet, sel: () => ({ ranges: [{ r1: 0, c1: 0, r2, c2: 0 }] }) }) as never;
  // The 40 is in a filtered row and drops out, while the 4 stays although its row is hidden too.
  // That leaves 2 + 4 = 6, an average of 6 / 2 = 3 over the numbers alone, and a count of 3 with
  // the 'x' but without the empty text.
  expect(sheetStats(grid(4))).toEqual({ multi: true, sum: 6, avg: 3, count: 3 });
  expect(sheetStats(grid(0))).toEqual({ multi: false });
});

test('a bar stands above the text, or below it where there is no room, and goes with it', () => {
  const bounds = { left: 0, top: 0, width: 400, height: 300 };
  const place = (top: number, left = 150) =>
    placeAnchoredBar({ lines: [{ left, top, width: 100, height: 20 }] }, bounds, { width: 200, height: 30 });
  // The gap is 8. Above a line at 100 the bar stands at 100 - 30 - 8 = 62; for a line at 20 that
  // would be -18, so it goes below, at 20 + 20 + 8 = 48. Centring gives 150 + 50 - 100 = 100, and
  // a line at the left edge would give -50, which becomes 8. The line at -20 ends at 0, out of
  // sight, so there is no place.
  expect([place(100), place(20), place(100, 0), place(-20)]).toEqual([
    { place: 'above', left: 100, top: 62 },
    { place: 'below', left: 100, top: 48 },
    { place: 'above', left: 8, top: 62 },
    null,
  ]);
  const table = { left: 50, top: 100, width: 100, height: 80 };
  // Here the table's top is doubled and moved by 300 before the bar's height and gap come off: 300
  // + 2 * 100 - 30 - 8 = 462.
  expect(placeTableBar(table, bounds, { width: 200, height: 30 }, { top: 300 }, 2)).toMatchObject({
    left: 100,
    top: 462,
  });
});

test('the panel of a table becomes the table bar, once', () => {
  const button = (type: string) => `<button type="button" class="vditor-icon" data-type="${type}"></button>`;
  const types = ['remove', 'up', 'left', 'insertRow', 'insertRow', 'deleteColumn'];
  document.body.innerHTML = `<div>${types.map(button).join('')}</div><table><tr><td>x</td></tr></table>`;
  const panel = document.querySelector('div')!;
  const deleted: Element[] = [];
  // The second round finds a panel that is already changed and must neither add buttons nor attach
  // a second listener, which the single deletion below confirms.
  for (let i = 0; i < 2; i++) expect(skinTablePanel(panel, { onDelete: (table) => deleted.push(table) })).toBe(true);
  const keys = [...panel.querySelectorAll<HTMLElement>('button')].map(({ dataset }) => dataset.iconKey);
  // The two `insertRow` buttons have the same type, so only their order tells them apart. The
  // library's `remove` button is gone, and the one for the whole table stands last.
  expect(keys).toEqual(['up', 'left', 'insert-rowb', 'insert-row', 'delete-column', 'table']);
  const remove = panel.querySelector<HTMLElement>('[data-type="deleteTable"]');
  remove?.click();
  // Deleting needs a selection inside a table; without one the click does nothing.
  expect(deleted).toEqual([]);
  getSelection()?.selectAllChildren(document.querySelector('td')!);
  remove?.click();
  expect(deleted).toHaveLength(1);
  panel.innerHTML = button('remove');
  expect(skinTablePanel(panel)).toBe(false);
});

test('a Markdown document tells its toolbar the style and the marks at the caret', () => {
  document.body.innerHTML = `<div class="vditor-toolbar"><button data-type="undo"></button>
    <button data-type="bold" class="vditor-menu--current"></button></div><h2>One <b>two</b></h2><h5>x</h5>`;
  const ran: string[] = [];
  // `push` returns the new length, so this records the command and also reports that it acted.
  const formatCommand = (name: string) => ran.push(name) > 0;
  const host = createMarkdownHost(() => document, { formatCommand, exec: (id) => id === 'find' });
  getSelection()?.selectAllChildren(document.querySelector('b')!);
  expect([host.state?.().style, host.checked?.('fmt-bold'), host.checked?.('fmt-underline')]).toEqual([
    'h2',
    true,
    false,
  ]);
  getSelection()?.selectAllChildren(document.querySelector('h5')!);
  // The host names only headings 1 to 4, so the fifth level leaves the style empty.
  expect(host.state?.().style).toBe('');
  for (const [id, arg] of [['style', 'h2'], ['style', ''], ['find'], ['fmt-bold']] as const) host.exec?.(id, arg);
  // An empty style stands for body text. 'find' is missing because the app's own `exec` returned
  // true for it, which ends the matter before `formatCommand` is asked.
  expect(ran).toEqual(['fmt-h2', 'fmt-body', 'fmt-bold']);
  const notified = vi.fn();
  const leave = host.subscribe?.(notified);
  document.dispatchEvent(new Event('input'));
  leave?.();
  document.dispatchEvent(new Event('input'));
  // One call comes from attaching, which succeeds at once because the undo button is there, and
  // one from the first input. The input after `leave` adds none.
  expect(notified).toHaveBeenCalledTimes(2);
});

test('why a document did not open is told once, in plain words, and not at all when the user gave up', () => {
  const texts = ['密码不对', 'inflate: bad block', 'unsupported: a.foo', 'unsupported method to encrypt', 'odd'];
  // The fourth text begins like the third, yet it must be explained as encryption and not as an
  // unknown kind of file.
  expect(texts.map((text) => officeOpenErrorText(new Error(text), 'en'))).toEqual([
    expect.stringContaining('password is wrong'),
    expect.stringContaining('damaged'),
    expect.stringContaining('kind'),
    expect.stringContaining('encrypted'),
    expect.stringContaining("can't be opened"),
  ]);
  const cancelled = officeOpenError(Object.assign(new Error('x'), { code: 'cancel' }), 'en');
  // An error that was already converted comes back as the same object, whatever the language, so
  // passing it through several handlers doesn't replace its message.
  expect(officeOpenError(cancelled, 'zh')).toBe(cancelled);
  expect(cancelled).toMatchObject({ message: '', code: 'cancel' });
});

test('a cited page and phrase stand in the address of the PDF viewer', () => {
  configureOffice({ base: 'lib/office' });
  const base = 'http://host/os/';
  // The space is encoded twice, once in the file's own address as %20 and again as %2520 when that
  // address becomes a parameter. Page 2.6 is rounded to 3.
  expect(pdfViewerSrc('api/a b.pdf', { page: 2.6, search: 'two words', lang: 'ZH', base })).toBe(
    'http://host/os/lib/office/pdf/web/viewer.html?file=http%3A%2F%2Fhost%2Fos%2Fapi%2Fa%2520b.pdf&locale=zh-CN#page=3&search=two%20words&phrase=true',
  );
  expect(pdfViewerSrc('a.pdf', { base })).toMatch(/locale=en-US$/);
  expect(pdfViewerSrc('')).toBe('');
});
