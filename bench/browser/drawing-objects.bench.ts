import type { DrawingApp } from '../../test/support/browser/fixtures/drawing/app.ts';
import { openDrawing } from '../../test/support/browser/office-page.ts';
import type { DrawingObject } from '../../web/office/suite/drawing/model.ts';
import { inTurns, report, size } from '../measure.ts';

declare const L: { app: DrawingApp };

/** So many moves are timed together, as the clock of a page counts in tenths of a millisecond. */
const MOVES = size(200, 2);
const page = await openDrawing();

/** The microseconds from the pointer's move to a laid-out page, while one of so many objects is dragged. */
async function drag(count: number): Promise<number> {
  const objects = Array.from({ length: count }, (_, i): DrawingObject => ({
    kind: 'shape',
    id: String(i + 2),
    name: '',
    x: (i * 37) % 680,
    y: (i * 53) % 500,
    w: 30,
    h: 20,
    geom: 'roundRect',
    fill: { t: 'solid', c: '#4F81BD', a: 1 },
    text: { paragraphs: [{ props: {}, runs: [{ text: String(i), props: { sz: 8 } }] }] },
  }));
  return page.evaluate(
    ({ loaded, moves }) => {
      L.app.load(loaded);
      const last = document.querySelector(`[data-id="${loaded.at(-1)?.id}"] path`);
      // With Alt, no object pulls: among many, guides would show at every move, and among few at none.
      const common = { bubbles: true, cancelable: true, pointerId: 1, buttons: 1, clientY: 300, altKey: true };
      const event = (type: string, x: number) => new PointerEvent(type, { ...common, clientX: x });
      last?.dispatchEvent(event('pointerdown', 300));
      const move = (i: number) => {
        window.dispatchEvent(event('pointermove', 310 + (i % 100)));
        document.body.getBoundingClientRect();
      };
      // The first one begins the drag.
      move(0);
      const start = performance.now();
      for (let i = 1; i <= moves; i++) move(i);
      const took = performance.now() - start;
      window.dispatchEvent(event('pointerup', 400));
      return (took * 1000) / moves;
    },
    { loaded: objects, moves: MOVES },
  );
}

const { ours, reference } = await inTurns({ ours: () => drag(size(2000, 20)), reference: () => drag(20) });
report('Moving one of 2,000 objects', { ours, reference, target: 2, unit: 'µs' });
