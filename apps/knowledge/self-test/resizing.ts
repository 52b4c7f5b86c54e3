/*
 * Checks the widths of tabs and side columns: the limits they are held to, and when a width is
 * written to storage.
 */
import { docTabWidth } from '../browsing/rules/tab-width.ts';
import { createColumnWidth } from '../documents/column-width.ts';
import { memoryStorage } from './stand-in-window.ts';
import type { Suite } from './suite.ts';

export const selfTestResize: Suite = async ({ assert }) => {
  await assert.case('doc-tab-width', () => {
    // Tabs stay between 36 and 240. In between, the space is shared: 500 / 4 is 125, less 2 for
    // each tab. A width of 0, before anything is measured, gives the full 240.
    const widths = [[0, 4] as const, [1000, 3] as const, [500, 4] as const, [80, 6] as const];
    assert.deepEqual(
      widths.map(([available, count]) => docTabWidth(available, count)),
      [240, 240, 123, 36],
    );
  });

  await assert.case('related-dock-resize', () => {
    const storage = memoryStorage();
    const dock = createColumnWidth('relatedDockWidth', storage);
    // The column must leave room for its neighbour: 580 of 800. At 300 the minimum of 240 wins.
    assert.deepEqual([dock.mostIn(800), dock.mostIn(300)], [580, 240]);
    const widths = [400, 100, 580].map((wanted) => (dock.resize(wanted), dock.width.value));
    // Dragging changes the width but stores nothing; keep writes the final value once.
    assert.deepEqual([widths, storage.stored], [[400, 240, 580], {}]);
    dock.keep();
    assert.deepEqual(storage.stored, { relatedDockWidth: 580 });
    dock.reset();
    assert.equal(dock.width.value, 300);
  });

  await assert.case('doc-side-resize', async () => {
    const restored = async (stored: unknown) => {
      const column = createColumnWidth('docSideWidth', memoryStorage({ docSideWidth: stored }));
      await column.restore();
      return column.width.value;
    };
    // Stored widths are brought back within 220 and 720, and a value that isn't a number gives the
    // default of 280.
    assert.deepEqual(await Promise.all([100, 1000, 'wide'].map(restored)), [220, 720, 280]);
  });
};
