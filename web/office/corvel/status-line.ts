/*
 * Adds up the filled cells of the selection and writes the result, with the calculation state,
 * into the status line. Every workspace event asks for an update, but sumsOf() walks the cells
 * only after a short pause.
 */
import { h } from '../suite/core/dom.ts';
import { general } from '../../../src/common/number-formats/general.ts';
import { t } from '../suite/page/i18n.ts';
import type { Workspace } from './workspace.ts';

export interface SelectionSums {
  /** Of all filled cells. */
  count: number;
  /**
   * Of cells that hold a number, the divisor of the average.
   */
  numbers: number;
  sum: number;
}

export function sumsOf({ sheet, selection }: Workspace): SelectionSums {
  const sums = { count: 0, numbers: 0, sum: 0 };
  for (const { r1, c1, r2, c2 } of selection.ranges) {
    sheet.each(r1, c1, r2, c2, ({ v }, r) => {
      // Rows that are hidden or filtered out don't count.
      if (v === null || sheet.rows[r]?.hidden || sheet.rows[r]?.filtered) return;
      sums.count++;
      // Text counts as filled but adds nothing: 2, "a" and 3 give count 3, numbers 2 and sum 5.
      if (typeof v !== 'number') return;
      sums.numbers++;
      sums.sum += v;
    });
  }
  return sums;
}

/** Says what the selected numbers that show make together. */
export function showStatus(element: HTMLElement, workspace: Workspace): void {
  const state = h('span', { class: 'sb-text' });
  const figures = h('span', { class: 'sb-sums', translate: 'no' });
  element.append(state, figures);
  let waiting: ReturnType<typeof setTimeout> | undefined;
  workspace.on(() => {
    clearTimeout(waiting);
    // Each event drops the timer before it, so a quick run of events leads to one walk.
    waiting = setTimeout(() => {
      const { count, numbers, sum } = sumsOf(workspace);
      state.textContent = t(workspace.wb.calculator?.busy ? 'Calculating...' : 'Ready');
      const parts = [
        numbers > 1 && t('Average: {0}', general(sum / numbers)),
        count > 1 && t('Count: {0}', count),
        numbers > 1 && t('Sum: {0}', general(sum)),
      ];
      figures.textContent = parts.filter(Boolean).join('    ');
    }, 50);
  });
}
