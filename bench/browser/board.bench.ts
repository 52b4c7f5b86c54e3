import type { Locator } from 'playwright-core';
import { packBody } from '../../src/common/board/body/body.ts';
import { openShell, withOs } from '../../test/support/browser/shell.ts';
import { report, size } from '../measure.ts';

const MOVES = size(120, 3);
const COLUMNS = 10;

const { page, openApp } = await openShell({ viewport: { width: 1360, height: 860 } });

/** The first 50 cards, with their connectors and 10 shapes, are in view; the others lie below. */
function boardOf(cards: number, shapes: number): string {
  const place = (at: number) => ({ x: (at % COLUMNS) * 84, y: Math.floor(at / COLUMNS) * 84 + (at < 50 ? 60 : 4000) });
  const nodes = Array.from({ length: cards }, (_, at) => ({
    id: `n${at}`,
    type: 'text',
    text: `Card ${at}`,
    width: 60,
    height: 40,
    ...place(at),
  }));
  const edges = nodes.map(({ id }, at) => ({
    id: `e${at}`,
    fromNode: id,
    toNode: `n${at % 50 === 49 ? at - 1 : at + 1}`,
  }));
  const elements = Array.from({ length: shapes }, (_, at) => ({
    id: `d${at}`,
    type: 'ellipse',
    x: (at % COLUMNS) * 84,
    y: at < 10 ? 500 : 90_000 + at * 60,
    width: 60,
    height: 40,
  }));
  return packBody({ title: 'Board', doc: { nodes, edges }, drawing: { elements } });
}

async function open(cards: number, shapes: number): Promise<Locator> {
  const window = await openApp('knowledge');
  await page.evaluate((content) => Object.assign(globalThis, { content }), boardOf(cards, shapes));
  const [kb, id] = await withOs(window, async (os) => {
    const bases = await os.invoke<{ kbs: { id: string }[] }>('knowledge', { action: 'list', target: 'kb' });
    const kb = bases.data?.kbs[0]?.id ?? '';
    const { content } = globalThis as unknown as { content: string };
    const call = { action: 'create', target: 'entry', kb, title: 'Board', modality: 'canvas', content };
    const created = await os.invoke<{ entry: { id: string } }>('knowledge', call);
    return [kb, created.data?.entry.id ?? ''] as const;
  });
  await openApp('knowledge', { kb, id });
  await window.locator('[data-id=n12]').waitFor();
  return window;
}

/** Microseconds from a move of the pointer to a laid-out board. */
async function moving(window: Locator): Promise<number> {
  return window.locator('.board-stage').evaluate(async (stage, moves) => {
    const { left, top } = stage.getBoundingClientRect();
    const times: number[] = [];
    for (let move = 0; move < moves; move++) {
      const place = { clientX: left + 200 + ((move * 7) % 300), clientY: top + 130 + ((move * 5) % 200) };
      const start = performance.now();
      stage.dispatchEvent(new PointerEvent('pointermove', { ...place, pointerId: 1, bubbles: true, composed: true }));
      await Promise.resolve();
      await Promise.resolve();
      stage.querySelector('.board-overlay')?.getBoundingClientRect();
      times.push(performance.now() - start);
      if (move % 10 === 0) await new Promise((resolve) => requestAnimationFrame(resolve));
    }
    return (times.reduce((sum, time) => sum + time, 0) / moves) * 1000;
  }, MOVES);
}

async function measure(window: Locator): Promise<Record<string, number>> {
  const stage = window.locator('.board-stage');
  const box = await stage.boundingBox();
  const at = (x: number, y: number) => [(box?.x ?? 0) + x, (box?.y ?? 0) + y] as const;
  const figures: Record<string, number> = {};
  async function during(name: string, x: number, y: number, key = ''): Promise<void> {
    if (key) await page.keyboard.press(key);
    await page.mouse.move(...at(x, y));
    await page.mouse.down();
    await page.mouse.move(...at(x + 12, y + 12), { steps: 3 });
    figures[name] = await moving(window);
    await page.keyboard.press('Escape');
    await page.mouse.up();
  }
  await page.mouse.click(...at(400, 620));
  figures.Hovering = await moving(window);
  await during('Dragging', 110, 164);
  await during('Connecting', 110, 164, 'c');
  await during('Panning', 400, 620, 'h');
  await page.keyboard.press('v');

  await page.mouse.dblclick(...at(110, 164));
  const editor = window.locator('.board-editor textarea');
  await editor.waitFor();
  figures.Typing = await editor.evaluate(
    async (field, letters) => {
      const start = performance.now();
      for (let letter = 0; letter < letters; letter++) {
        (field as HTMLTextAreaElement).value += 'a';
        field.dispatchEvent(new InputEvent('input', { bubbles: true, composed: true }));
        await new Promise((resolve) => scheduler.postTask(() => resolve(field.scrollHeight)));
      }
      return ((performance.now() - start) * 1000) / letters;
    },
    size(40, 2),
  );
  await page.keyboard.press('Escape');
  return figures;
}

const reference = await measure(await open(50, 10));
const ours = await measure(await open(size(5000, 100), size(1000, 20)));
for (const name of Object.keys(ours)) {
  report(`${name} on 5,000 cards and connectors and 1,000 shapes, against 50, 50 and 10`, {
    ours: ours[name] ?? 0,
    reference: reference[name] ?? 0,
    target: 4,
    unit: 'µs',
  });
}
