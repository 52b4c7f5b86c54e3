import { docTabWidth } from '../browsing/rules/tab-width.ts';
import { createColumnWidth } from '../documents/column-width.ts';
import { memoryStorage } from './stand-in-window.ts';
import type { Suite } from './suite.ts';

/** A splitter in a row that is 800 pixels wide and ends at 1000, and what the user does with it. */
function standInSplitter() {
  const listeners = new Map<string, (event: { clientX: number }) => void>();
  const classes = new Set<string>();
  const currentTarget = {
    parentElement: { getBoundingClientRect: () => ({ right: 1000, width: 800 }) },
    classList: { add: (name: string) => classes.add(name), remove: (name: string) => classes.delete(name) },
    setPointerCapture() {},
    addEventListener: (type: string, listener: (event: { clientX: number }) => void) => listeners.set(type, listener),
  };
  return {
    classes,
    press: { currentTarget, pointerId: 1, preventDefault() {} } as unknown as PointerEvent,
    act: (type: string, clientX = 0) => listeners.get(type)?.({ clientX }),
  };
}

export const selfTestResize: Suite = async ({ assert }) => {
  await assert.case('doc-tab-width', () => {
    const widths = [[0, 4] as const, [1000, 3] as const, [500, 4] as const, [80, 6] as const];
    assert.deepEqual(
      widths.map(([available, count]) => docTabWidth(available, count)),
      [240, 240, 123, 36],
    );
  });

  function drag(key: 'relatedDockWidth' | 'docSideWidth', places: readonly number[]) {
    const storage = memoryStorage();
    const splitter = standInSplitter();
    const column = createColumnWidth(key, storage);
    column.startResize(splitter.press);
    const widths = places.map((x) => (splitter.act('pointermove', x), column.width.value));
    assert.deepEqual([splitter.classes.size, storage.stored], [1, {}]);
    splitter.act('pointerup');
    return { storage, splitter, column, widths };
  }

  await assert.case('related-dock-resize', () => {
    const { storage, splitter, column, widths } = drag('relatedDockWidth', [600, 900, 100]);
    assert.deepEqual([widths, storage.stored, splitter.classes.size], [[400, 240, 580], { relatedDockWidth: 580 }, 0]);
    column.reset();
    assert.equal(column.width.value, 300);
  });

  await assert.case('doc-side-resize', async () => {
    const { storage, widths } = drag('docSideWidth', [600, 950]);
    assert.deepEqual([widths, storage.stored], [[400, 220], { docSideWidth: 220 }]);
    const restored = async (stored: unknown) => {
      const column = createColumnWidth('docSideWidth', memoryStorage({ docSideWidth: stored }));
      await column.restore();
      return column.width.value;
    };
    assert.deepEqual(await Promise.all([100, 1000, 'wide'].map(restored)), [220, 720, 280]);
  });
};
